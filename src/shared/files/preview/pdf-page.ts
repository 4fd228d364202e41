/** The page that shows a stored PDF on phones and outside the app. */
import {
  AnnotationMode,
  getDocument,
  GlobalWorkerOptions,
  TouchManager,
} from 'pdfjs-dist/legacy/build/pdf.mjs'
import PdfWorker from 'pdfjs-dist/legacy/build/pdf.worker.min.mjs?worker'
import { EventBus, LinkTarget, PDFLinkService, PDFViewer } from 'pdfjs-dist/legacy/web/pdf_viewer.mjs'
import { buildInfo } from '@/core/build-info'
import { fetchKept } from '@/core/fetch-kept'
import { safeAddress } from '@/core/file-address'
import { persist } from '@/core/persist'
import { readStoredSession } from '@/core/stored-session'
import { requestedPdf } from './pdf-address'
import '@/shared/styles/more-icons.css'
import './pdf-page.css'

const find = (id: string) => document.getElementById(id)!
const notice = find('notice')
const container = find('viewer-container') as HTMLDivElement

/** Fonts, character maps and picture decoders that some documents need. */
const resources = import.meta.env.DEV ? '/node_modules/pdfjs-dist' : '/pdf/resources'

/**
 * Replaces the whole notice with a text and one button, so an earlier message never stays beside a
 * newer one. The text is inserted as a text node, not as markup.
 */
function tell(text: string, action: string, act: () => void) {
  const button = document.createElement('button')
  Object.assign(button, { type: 'button', className: 'button', textContent: action, onclick: act })
  notice.replaceChildren(text, button)
}

/** Loads the PDF. The session token is sent in a header and is never part of an address. */
async function fetchPdf(address: string, token: string): Promise<Blob> {
  const response = await fetchKept(address, { headers: { 'x-auth-token': token } })
  // fetch resolves for statuses such as 404 too; without this check the error page would be parsed
  // as a PDF.
  if (!response.ok) throw new Error('The file could not be loaded')
  return response.blob()
}

function createViewer() {
  const eventBus = new EventBus()
  const linkService = new PDFLinkService({ eventBus, externalLinkTarget: LinkTarget.BLANK })
  const viewer = new PDFViewer({
    container,
    eventBus,
    linkService,
    annotationMode: AnnotationMode.ENABLE,
    removePageBorders: true,
  })
  // The viewer and the link service need each other, so the second half of the link is made once
  // both exist.
  linkService.setViewer(viewer)

  const showPage = () => (find('page').textContent = `${viewer.currentPageNumber} / ${viewer.pagesCount}`)
  // A scale can be set only when the pages exist, which this event announces. Until then the
  // notice stays and the tools are hidden.
  eventBus.on('pagesinit', () => {
    viewer.currentScaleValue = 'auto'
    showPage()
    notice.hidden = true
    find('tools').hidden = false
  })
  eventBus.on('pagechanging', showPage)

  find('zoom-in').onclick = () => viewer.increaseScale()
  find('zoom-out').onclick = () => viewer.decreaseScale()
  // The scale follows the ratio of finger distances: from 100 to 150 px it grows by 1.5. Sharp
  // redrawing waits 400 ms, so that it doesn't run for each movement. The signal is never aborted,
  // so pinching works as long as the page lives.
  new TouchManager({
    container,
    // The types of the library lack this handler.
    onPinching: ((origin: number[], before: number, now: number) =>
      viewer.updateScale({ scaleFactor: now / before, origin, drawingDelay: 400 })) as never,
    signal: new AbortController().signal,
  })
  // Fits the page to the window again when the phone is turned, unless the user has zoomed.
  window.addEventListener('resize', () => {
    // Assigning the same word still has an effect: the setter computes the scale again from the
    // new container size.
    if (viewer.currentScaleValue === 'auto') viewer.currentScaleValue = 'auto'
    viewer.update()
  })
  return { viewer, linkService }
}

async function open() {
  const address = requestedPdf(location.search, buildInfo.host)
  const token = readStoredSession()?.userObj?.token
  if (!address) return tell('There is no such file.', 'Open Zozi', () => location.assign('/'))
  if (!token)
    return tell('Sign in to Zozi in this browser to see the file.', 'Sign in', () => location.assign('/'))
  // Registered before the download, so a change of account during loading counts too. An event
  // that leaves the token as it was doesn't reload the page; if the token is gone, the reload ends
  // at the sign-in notice.
  persist.on('lastLogin', () => {
    if (readStoredSession()?.userObj?.token !== token) location.reload()
  })

  const file = await fetchPdf(address, token)
  // The link saves the bytes already loaded, so no second request is needed. It is hidden when the
  // page is shown in a frame.
  Object.assign(find('download'), { href: await safeAddress(file), hidden: window.top !== window })
  // Must be set before getDocument, which otherwise looks for a worker script by its address.
  GlobalWorkerOptions.workerPort = new PdfWorker()
  const task = getDocument({
    data: await file.arrayBuffer(),
    isEvalSupported: false,
    cMapUrl: `${resources}/cmaps/`,
    standardFontDataUrl: `${resources}/standard_fonts/`,
    wasmUrl: `${resources}/wasm/`,
    iccUrl: `${resources}/iccs/`,
  })
  // pdf.js calls this again after a wrong password. Only cancelling gives null; an empty entry is
  // still tried as a password.
  task.onPassword = (use: (password: string) => void) => {
    const password = window.prompt('This PDF is protected. Its password:')
    if (password === null) void task.destroy()
    else use(password)
  }
  // The viewer has to be listening before setDocument, or the event that reveals the tools could
  // be missed.
  const { viewer, linkService } = createViewer()
  const pdf = await task.promise
  viewer.setDocument(pdf)
  linkService.setDocument(pdf)
}

open().catch((failure) => {
  console.warn('The PDF could not be shown:', failure)
  tell('The PDF could not be shown.', 'Try again', () => location.reload())
})
