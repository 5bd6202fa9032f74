import type { Attribution } from '@quobrix/desktop-bridge/toolbelt'
import { getDesktopBridge } from '@/base/desktop-bridge'
import { downloadBoundedMedia } from '@/base/hosted-api'
import { createLogger } from '@/base/logger'
import type { ImportedMedia } from '../records'
import { cleanFileName, splitFileName } from '../workspace/paths'
import { importMediaFile } from './import-media'
import { MIME_TYPE_BY_EXTENSION } from './media-types'

const MAX_DOWNLOAD_BYTES = 512 * 1024 * 1024
const PAGE_TYPE = /^(text\/html|application\/xhtml\+xml)\b/i
const VIDEO_PAGE_HOST = /(^|\.)(youtube\.com|youtu\.be|vimeo\.com|dailymotion\.com|tiktok\.com|twitch\.tv)$/i
const LOOPBACK_HOST = /^(localhost|127\.\d+\.\d+\.\d+|\[::1\])$/i

const log = createLogger('MediaLibraryService')

/** Rejects with a sentence for the person. */
export async function fetchMediaFromUrl(address: string): Promise<File> {
  const response = await requestFile(
    address,
    'Could not download that URL. The site may block cross-origin downloads, require sign-in, or need a direct file link.',
    'media',
  )
  const type = response.headers.get('content-type') ?? ''
  if (PAGE_TYPE.test(type)) {
    await response.body?.cancel()
    throw new Error(
      VIDEO_PAGE_HOST.test(new URL(response.url).hostname)
        ? 'YouTube and similar page URLs are not direct media files here yet. Paste a direct MP4/MP3/image URL, or download the media first.'
        : 'That URL points to a web page, not a media file. Paste the direct file URL instead.',
    )
  }
  const body = await downloadBoundedMedia(response, { maxBytes: MAX_DOWNLOAD_BYTES })
  if (body.size === 0) throw new Error('The downloaded file was empty.')
  return new File([body], nameOfDownload(response, body.type), { type: body.type })
}

export async function importLottieFromUrl(
  address: string,
  projectId: string,
  options: { fileName?: string; attribution?: Attribution } = {},
): Promise<ImportedMedia> {
  if (!projectId) throw new Error('No project selected')
  const offline = 'Could not download that animation. The source may be offline.'
  const response = await requestFile(address, offline, 'animation')
  const body = await downloadBoundedMedia(response, { maxBytes: MAX_DOWNLOAD_BYTES })
  if (body.size === 0) throw new Error('The downloaded animation was empty.')
  const path = new URL(address).pathname
  const extension = path.toLowerCase().endsWith('.json') ? '.json' : '.lottie'
  const name = options.fileName ?? splitFileName(path.replace(/.*\//s, '')).stem
  const file = new File([body], `${cleanFileName(name, 'animation')}${extension}`, {
    type: 'application/lottie+json',
  })
  return importMediaFile(file, projectId, { attribution: options.attribution })
}

async function requestFile(address: string, failure: string, kind: string): Promise<Response> {
  const url = URL.parse(address.trim())
  if (!url || !isForeign(url)) throw new Error('Paste a web address that begins with http:// or https://.')
  let response: Response
  try {
    response = await fetch(url, { credentials: 'omit', referrerPolicy: 'no-referrer' })
  } catch (error) {
    log.warn(`Download failed: ${url.origin}${url.pathname}`, error)
    throw new Error(failure, { cause: error })
  }
  if (!isForeign(new URL(response.url))) throw new Error(failure)
  if (!response.ok) {
    const status = [response.status, response.statusText].filter(Boolean).join(' ')
    throw new Error(`Failed to download ${kind} (${status}).`)
  }
  return response
}

/** The desktop host serves the person's own files to this page; no address from outside may lead there. */
function isForeign(url: URL): boolean {
  if (url.protocol !== 'https:' && url.protocol !== 'http:') return false
  return !getDesktopBridge() || (url.origin !== location.origin && !LOOPBACK_HOST.test(url.hostname))
}

/** As the server calls the file, else as its address does; the type gives a missing extension. */
function nameOfDownload(response: Response, mimeType: string): string {
  const disposition = response.headers.get('content-disposition') ?? ''
  const [, encoded] = /filename\*=[^']*''([^;]+)/i.exec(disposition) ?? []
  const [, plain] = /filename="?([^";]+)/i.exec(disposition) ?? []
  const inPath = new URL(response.url).pathname.replace(/.*\//s, '')
  const name = cleanFileName(decodeName(encoded ?? plain ?? inPath), 'download')
  if (MIME_TYPE_BY_EXTENSION.has(splitFileName(name).extension.slice(1).toLowerCase())) return name
  const extension = [...MIME_TYPE_BY_EXTENSION].find(([, type]) => type === mimeType)?.[0]
  return extension ? `${name}.${extension}` : name
}

function decodeName(name: string): string {
  try {
    return decodeURIComponent(name)
  } catch {
    return name
  }
}
