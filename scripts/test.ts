/** `npm test`: checks types and lint, runs unit tests and browser tests. The last line gives the total. */
import { spawn } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromiumPath } from './chromium'

interface Outcome {
  passed: number
  failed: number
}

const reports = mkdtempSync(join(tmpdir(), 'zozi-tests-'))
const unitReport = join(reports, 'unit.json')
const journeyReport = join(reports, 'journeys.json')

/** Runs a program of the project, prints its output when it has ended, and tells whether it succeeded. */
const run = (title: string, command: string) =>
  new Promise<boolean>((resolve) => {
    const output: Buffer[] = []
    const program = spawn(join('node_modules', '.bin', command), {
      shell: true,
      env: {
        ...process.env,
        ...(process.stdout.isTTY && { FORCE_COLOR: '1' }),
        PLAYWRIGHT_JSON_OUTPUT_FILE: journeyReport,
      },
    })
    program.stdout.on('data', (chunk) => output.push(chunk))
    program.stderr.on('data', (chunk) => output.push(chunk))
    program.on('close', (code) => {
      console.log(`\n${title}: ${code === 0 ? 'ok' : 'FAILED'}\n${Buffer.concat(output).toString().trim()}`)
      resolve(code === 0)
    })
  })

/** Runs a check that counts as one failure if it does not pass. */
const check = async (title: string, command: string): Promise<Outcome> => ({
  passed: 0,
  failed: (await run(title, command)) ? 0 : 1,
})

/**
 * Runs tests and counts them from their report. If the run fails without a failed test, for example because a
 * file does not load, it counts as one failure.
 */
async function suite(title: string, command: string, report: string, count: (report: never) => Outcome) {
  const isWell = await run(title, command)
  let outcome: Outcome = { passed: 0, failed: 0 }
  try {
    outcome = count(JSON.parse(readFileSync(report, 'utf8')) as never)
  } catch {
    // There is no report, so no test has run.
  }
  return { ...outcome, failed: isWell ? outcome.failed : Math.max(1, outcome.failed) }
}

const outcomes = await Promise.all([
  check('Types of the app', 'vue-tsc --noEmit'),
  check('Types of the tools', 'vue-tsc --noEmit -p tsconfig.node.json'),
  check('Lint', 'eslint .'),
  suite(
    'Unit tests',
    `vitest run --reporter=default --reporter=json --outputFile.json="${unitReport}"`,
    unitReport,
    (report: { numPassedTests: number; numFailedTests: number }) => ({
      passed: report.numPassedTests,
      failed: report.numFailedTests,
    }),
  ),
])

try {
  chromiumPath()
  outcomes.push(
    await suite(
      'Browser journeys',
      'playwright test --reporter=list,json',
      journeyReport,
      ({ stats }: { stats: { expected: number; flaky: number; unexpected: number } }) => ({
        passed: stats.expected + stats.flaky,
        failed: stats.unexpected,
      }),
    ),
  )
} catch (failure) {
  console.error(`\n${(failure as Error).message}`)
  outcomes.push({ passed: 0, failed: 1 })
}

rmSync(reports, { recursive: true })
const sum = (kind: keyof Outcome) => outcomes.reduce((total, outcome) => total + outcome[kind], 0)
console.log(`\n${sum('passed')} passed, ${sum('failed')} failed`)
process.exitCode = sum('failed') ? 1 : 0
