/**
 * Runs a command of package.json: `node scripts/run.mjs start` updates the packages and runs
 * scripts/start.ts. This file itself must not import any package.
 */
import { spawnSync } from 'node:child_process'
import { readFileSync } from 'node:fs'

const packagesIn = (lockFile) => {
  try {
    return JSON.parse(readFileSync(lockFile, 'utf8')).packages
  } catch {
    return {}
  }
}

const installed = packagesIn('node_modules/.package-lock.json')
const isStale = Object.entries(packagesIn('package-lock.json')).some(
  // Optional packages may be missing because they are for other platforms.
  ([path, { version, optional }]) => path && !optional && installed[path]?.version !== version,
)

if (isStale) {
  console.log('Installing packages, this takes a minute…')
  const { status } = spawnSync(
    'npm',
    ['ci', '--include=dev', '--no-audit', '--no-fund', '--loglevel=error'],
    {
      stdio: 'inherit',
      shell: process.platform === 'win32',
    },
  )
  if (status !== 0) process.exit(1)
}

const { register } = await import('tsx/esm/api')
register()
await import(`./${process.argv[2]}.ts`)
