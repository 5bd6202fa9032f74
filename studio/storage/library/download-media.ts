/*
 * Fetches media from an address the person gives and turns the response into a file with a usable
 * name and type. Both entry points send their request through the same checks of address, redirect
 * target and status, then read the body under a size limit. The general one hands back the file,
 * while the one for Lottie animations imports it into a project.
 */
import type { Reason } from '@quobrix/desktop-bridge/reason'
import type { Attribution } from '@quobrix/desktop-bridge/toolbelt'
import { getDesktopBridge } from '@/base/desktop-bridge'
import { downloadBoundedMedia } from '@/base/hosted-api'
import { createLogger } from '@/base/logger'
import { newReason, TextError } from '@/base/text-error'
import type { ImportedMedia } from '../records'
import { cleanFileName, splitFileName } from '../workspace/paths'
import { importMediaFile } from './import-media'
import { MIME_TYPE_BY_EXTENSION } from './media-types'

const MAX_DOWNLOAD_BYTES = 512 * 1024 * 1024
/**
 * The word boundary lets parameters follow, as in text/html; charset=utf-8.
 */
const PAGE_TYPE = /^(text\/html|application\/xhtml\+xml)\b/i
const VIDEO_PAGE_HOST = /(^|\.)(youtube\.com|youtu\.be|vimeo\.com|dailymotion\.com|tiktok\.com|twitch\.tv)$/i
/**
 * The brackets are needed because a URL reports an IPv6 host name with them.
 */
const LOOPBACK_HOST = /^(localhost|127\.\d+\.\d+\.\d+|\[::1\])$/i

const log = createLogger('MediaLibraryService')

export async function fetchMediaFromUrl(address: string): Promise<File> {
  const response = await requestFile(address, newReason('errors.download'))
  const type = response.headers.get('content-type') ?? ''
  if (PAGE_TYPE.test(type)) {
    // The page is not going to be read, so its transfer is ended.
    await response.body?.cancel()
    // Uses the address after redirects, so a short link is judged by where it led.
    const isVideoPage = VIDEO_PAGE_HOST.test(new URL(response.url).hostname)
    throw new TextError(newReason(isVideoPage ? 'errors.videoPage' : 'errors.webPage'))
  }
  const body = await downloadBoundedMedia(response, { maxBytes: MAX_DOWNLOAD_BYTES })
  if (body.size === 0) throw new TextError(newReason('errors.emptyDownload'))
  return new File([body], nameOfDownload(response, body.type), { type: body.type })
}

export async function importLottieFromUrl(
  address: string,
  projectId: string,
  options: { fileName?: string; attribution?: Attribution } = {},
): Promise<ImportedMedia> {
  if (!projectId) throw new Error('No project selected')
  const response = await requestFile(address, newReason('errors.animationOffline'))
  const body = await downloadBoundedMedia(response, { maxBytes: MAX_DOWNLOAD_BYTES })
  if (body.size === 0) throw new TextError(newReason('errors.emptyDownload'))
  const path = new URL(address).pathname
  // Whatever does not end in .json is taken for a .lottie file; the server's content type plays no
  // part.
  const extension = path.toLowerCase().endsWith('.json') ? '.json' : '.lottie'
  // The pattern drops everything up to the last slash, so /files/wave.json gives wave.
  const name = options.fileName ?? splitFileName(path.replace(/.*\//s, '')).stem
  const file = new File([body], `${cleanFileName(name, 'animation')}${extension}`, {
    type: 'application/lottie+json',
  })
  return importMediaFile(file, projectId, { attribution: options.attribution })
}

async function requestFile(address: string, failure: Reason): Promise<Response> {
  // Gives null for a malformed address where the constructor would throw.
  const url = URL.parse(address.trim())
  if (!url || !isForeign(url)) throw new TextError(newReason('errors.address'))
  let response: Response
  try {
    response = await fetch(url, { credentials: 'omit', referrerPolicy: 'no-referrer' })
  } catch (error) {
    // The query string is left out of the log.
    log.warn(`Download failed: ${url.origin}${url.pathname}`, error)
    throw new TextError(failure, { cause: error })
  }
  // Redirects may have led elsewhere, so the final address has to pass the same test before the
  // body is handed on.
  if (!isForeign(new URL(response.url))) throw new TextError(failure)
  if (!response.ok) {
    // The status text can be empty, as over HTTP/2; filtering then gives 404 without a trailing
    // space.
    const status = [response.status, response.statusText].filter(Boolean).join(' ')
    throw new TextError(newReason('errors.downloadFailed', { status }))
  }
  return response
}

/** The desktop host serves the person's own files to this page; no address from outside may lead there. */
function isForeign(url: URL): boolean {
  if (url.protocol !== 'https:' && url.protocol !== 'http:') return false
  // In a plain browser any http or https address passes. On the desktop the page's own origin and
  // loopback hosts are refused.
  return !getDesktopBridge() || (url.origin !== location.origin && !LOOPBACK_HOST.test(url.hostname))
}

/** As the server calls the file, else as its address does; the type gives a missing extension. */
function nameOfDownload(response: Response, mimeType: string): string {
  const disposition = response.headers.get('content-disposition') ?? ''
  // The encoded form wins over the plain one: filename*=UTF-8''caf%C3%A9.mp4 yields café.mp4 after
  // decoding.
  const [, encoded] = /filename\*=[^']*''([^;]+)/i.exec(disposition) ?? []
  const [, plain] = /filename="?([^";]+)/i.exec(disposition) ?? []
  const inPath = new URL(response.url).pathname.replace(/.*\//s, '')
  const name = cleanFileName(decodeName(encoded ?? plain ?? inPath), 'download')
  // An unknown ending is kept as part of the name and the right one is added behind it. If the
  // type is unknown too, the name stays as it is.
  if (MIME_TYPE_BY_EXTENSION.has(splitFileName(name).extension.slice(1).toLowerCase())) return name
  const extension = [...MIME_TYPE_BY_EXTENSION].find(([, type]) => type === mimeType)?.[0]
  return extension ? `${name}.${extension}` : name
}

/**
 * A stray percent sign, as in 100%.mp4, makes decoding throw; the name is then used undecoded.
 */
function decodeName(name: string): string {
  try {
    return decodeURIComponent(name)
  } catch {
    return name
  }
}
