import { createWriteStream } from 'node:fs'
import { rm } from 'node:fs/promises'
import { basename, join, posix } from 'node:path'
import { pipeline } from 'node:stream/promises'
import { downloadWithYtDlp } from './downloader'
import { FetchRefusal, ToolbeltError } from './errors'
import { refusalFor, siteOf } from './link-refusals'
import { type AddressRule, isPublicAddress } from './public-addresses'
import { FETCH_MAX_BYTES, type FetchedMedia, type FetchOptions } from './records'
import { limitTo } from './size-limit'
import { requestWeb, type WebAnswer } from './web-request'

const FETCH_STOPPED = 'The fetch was stopped.'
const TOO_LARGE = 'The file is larger than 2 GiB.'

const MEDIA_EXTENSIONS = new Set(
  '.mp4 .mov .m4v .webm .mkv .avi .mp3 .m4a .aac .wav .flac .ogg .opus .jpg .jpeg .png .gif .webp .avif .svg'.split(
    ' ',
  ),
)
const MEDIA_TYPE = /^(video|audio|image)\//
const EXTENSION_BY_TYPE: Readonly<Record<string, string>> = {
  'video/mp4': '.mp4',
  'video/quicktime': '.mov',
  'video/webm': '.webm',
  'audio/mpeg': '.mp3',
  'audio/mp4': '.m4a',
  'audio/wav': '.wav',
  'audio/x-wav': '.wav',
  'image/jpeg': '.jpg',
  'image/png': '.png',
  'image/webp': '.webp',
  'image/gif': '.gif',
}
const CLOSED_STATUS = new Set([401, 402, 403])
const LICENCE_LINK = /<([^>]*)>\s*;\s*rel\s*=\s*"?license"?/i

/** Downloads the media behind a link; it signs in nowhere and gets past no check. */
export async function fetchMedia(options: FetchOptions): Promise<FetchedMedia> {
  const refusal = refusalFor(options.url)
  if (refusal) throw new FetchRefusal(refusal)
  const { isAllowed = isPublicAddress, signal } = options
  try {
    const target = await findMediaFile(options.url, isAllowed, signal)
    return await (target ? downloadDirect(options, target, isAllowed) : downloadWithYtDlp(options, isAllowed))
  } catch (error) {
    throw signal?.aborted ? new ToolbeltError(FETCH_STOPPED) : error
  }
}

interface MediaFile {
  url: string
  type: string
}

/** Nothing for a page, whose media the downloader has to find. */
async function findMediaFile(
  link: string,
  isAllowed: AddressRule,
  signal?: AbortSignal,
): Promise<MediaFile | undefined> {
  const isNamedSo = MEDIA_EXTENSIONS.has(posix.extname(new URL(link).pathname).toLowerCase())
  let answer: WebAnswer
  try {
    answer = await requestWeb(link, { method: 'HEAD', signal, isAllowed })
  } catch (error) {
    if (error instanceof FetchRefusal || signal?.aborted) throw error
    return isNamedSo ? { url: link, type: '' } : undefined
  }
  answer.message.destroy()
  assertOpen(answer, link)
  const type = typeOf(answer)
  const isMedia = MEDIA_TYPE.test(type) || (isNamedSo && !type.startsWith('text/'))
  return isMedia ? { url: answer.url, type } : undefined
}

async function downloadDirect(
  { url: link, out, signal }: FetchOptions,
  target: MediaFile,
  isAllowed: AddressRule,
): Promise<FetchedMedia> {
  const answer = await requestWeb(target.url, { method: 'GET', signal, isAllowed })
  const { url, message } = answer
  const { statusCode = 0, headers } = message
  try {
    assertOpen(answer, target.url)
    if (statusCode < 200 || statusCode > 299) {
      throw new ToolbeltError(`${target.url} answered HTTP ${statusCode}.`)
    }
    if (Number(headers['content-length']) > FETCH_MAX_BYTES) throw new ToolbeltError(TOO_LARGE)
  } catch (error) {
    message.destroy()
    throw error
  }

  const file = join(out, safeFileName(url, typeOf(answer) || target.type))
  try {
    await pipeline(message, limitTo(FETCH_MAX_BYTES, TOO_LARGE), createWriteStream(file), { signal })
  } catch (error) {
    await rm(file, { force: true })
    throw error
  }
  const license = LICENCE_LINK.exec([headers.link ?? []].flat().join(', '))?.[1]
  return {
    file,
    provenance: {
      sourceUrl: link,
      site: siteOf(link),
      title: basename(file),
      ...(license && { license }),
      fetchedAt: new Date().toISOString(),
      via: 'HTTP',
    },
  }
}

function assertOpen({ message }: WebAnswer, link: string): void {
  const { statusCode = 0 } = message
  if (!CLOSED_STATUS.has(statusCode)) return
  throw new FetchRefusal(
    `${siteOf(link)} answered ${statusCode}: the file is behind a sign-in or a paywall. Quobrix does not get past them; ask the person for the file.`,
  )
}

function typeOf({ message }: WebAnswer): string {
  const [type = ''] = (message.headers['content-type'] ?? '').split(';')
  return type.trim().toLowerCase()
}

export function safeFileName(url: string, type: string): string {
  const name = decodedName(new URL(url).pathname.replace(/.*\//s, '')) || 'download'
  const dot = name.lastIndexOf('.')
  const own = dot < 0 ? '' : name.slice(dot).toLowerCase()
  const stem = (dot < 0 ? name : name.slice(0, dot))
    .replace(/[^\w.-]+/g, '-')
    .replace(/^[-.]+|-+$/g, '')
    .slice(0, 80)
  const extension = MEDIA_EXTENSIONS.has(own) ? own : (EXTENSION_BY_TYPE[type] ?? own)
  return `${stem || 'download'}${extension.replace(/[^\w.]/g, '')}`
}

function decodedName(segment: string): string {
  try {
    return decodeURIComponent(segment)
  } catch {
    return 'download'
  }
}
