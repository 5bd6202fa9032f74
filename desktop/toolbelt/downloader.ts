import { readFile, rename, rm } from 'node:fs/promises'
import { isAbsolute, join, parse } from 'node:path'
import type { Provenance } from '@quobrix/desktop-bridge/toolbelt'
import { lastOf } from '@/base/known-entries'
import { isContained } from '@/headless/lib/http-security'
import { isExit, programEnvironment, runProgram } from '@/headless/lib/outside-programs'
import { FetchRefusal, ToolbeltError } from './errors'
import { startGuardedProxy } from './guarded-proxy'
import { siteOf } from './link-refusals'
import type { AddressRule } from './public-addresses'
import { FETCH_MAX_BYTES, type FetchedMedia, type FetchOptions } from './records'

const LONGEST_FETCH_MS = 6 * 60 * 60 * 1000
const MAX_OUTPUT_BYTES = 16 * 1024 ** 2
/** Long videos stream as hundreds of fragments. */
const FRAGMENTS_AT_ONCE = '8'
const DEFAULT_HEIGHT = 1080

const WANTS_PERSON =
  /sign in|log ?in|authenticat|members[- ]only|join this channel|private video|video is private|age[- ]restrict|confirm your age|cookies|not a bot|captcha/i

const TOO_LARGE = /max-filesize/i
/** For a file whose address doesn't tell its kind. */
const UNKNOWN_EXTENSION = /\.unknown_video$/

/** Downloads the media of a page with yt-dlp. */
export async function downloadWithYtDlp(
  options: FetchOptions,
  isAllowed: AddressRule,
): Promise<FetchedMedia> {
  const { url, out, signal, executable } = options
  const program = await executable('yt-dlp')
  if (!program) throw new ToolbeltError('yt-dlp is not available on this computer.')
  const ffmpeg = await executable('ffmpeg').catch(() => undefined)
  const proxy = await startGuardedProxy(isAllowed)
  try {
    const args = downloaderArguments(options, proxy.url, ffmpeg)
    const { NO_PROXY: _, no_proxy: __, ...env } = programEnvironment()
    const run = { signal, timeoutMs: LONGEST_FETCH_MS, maxBuffer: MAX_OUTPUT_BYTES, env }
    const { stdout } = await runProgram(program, args, run).catch((error: Error) => {
      const refusal = proxy.failureFor(new URL(url).hostname)
      if (refusal instanceof FetchRefusal) throw refusal
      throw explainDownloaderError((isExit(error) && error.stderr.toString().trim()) || error.message)
    })
    const lines = stdout
      .toString()
      .split('\n')
      .map((line) => line.trim())
    const file = lines.findLast((line) => isAbsolute(line) && isContained(out, line))
    if (!file) {
      // A file over the limit is no failure to the downloader, which then names no file.
      const limit = lines.find((line) => TOO_LARGE.test(line))
      if (limit) throw explainDownloaderError(limit)
      throw new ToolbeltError('yt-dlp finished without saying where the file is.')
    }
    const via = `yt-dlp ${await options.downloaderVersion()}`.trim()
    const provenance = provenanceOf(url, await takeInformation(file), via)
    return { file: await nameVideo(file), provenance }
  } finally {
    await proxy.close()
  }
}

function downloaderArguments(
  { url, out, audioOnly = false, maxHeight = DEFAULT_HEIGHT }: FetchOptions,
  proxy: string,
  ffmpeg: string | undefined,
): string[] {
  const limit = `[height<=${maxHeight}]`
  const video = ffmpeg
    ? `bv*${limit}[vcodec^=avc1]+ba[ext=m4a]/bv*${limit}+ba/b${limit}/b`
    : `b${limit}[ext=mp4]/b[ext=mp4]/b`
  return [
    ...['--ignore-config', '--no-quiet', '--no-playlist', '--no-progress', '--no-mtime'],
    ...['--concurrent-fragments', FRAGMENTS_AT_ONCE, '--restrict-filenames'],
    ...['--write-info-json', '--no-write-comments', '--max-filesize', String(FETCH_MAX_BYTES)],
    ...['-f', audioOnly ? 'ba[ext=m4a]/ba/b' : video],
    ...(ffmpeg && !audioOnly ? ['--merge-output-format', 'mp4'] : []),
    ...(ffmpeg ? ['--ffmpeg-location', ffmpeg] : []),
    ...['-o', join(out.replaceAll('%', '%%'), '%(id).80s.%(ext)s')],
    ...['--print', 'after_move:filepath', '--proxy', proxy, '--', url],
  ]
}

/** Readers look into the file, once its name passes for a film's. */
async function nameVideo(file: string): Promise<string> {
  const named = file.replace(UNKNOWN_EXTENSION, '.mp4')
  if (named !== file) await rename(file, named)
  return named
}

/** What the downloader wrote beside the file about it. */
async function takeInformation(file: string): Promise<Record<string, unknown>> {
  const { dir, name } = parse(file)
  const informationFile = join(dir, `${name}.info.json`)
  try {
    const information: unknown = JSON.parse(await readFile(informationFile, 'utf8'))
    return typeof information === 'object' && information !== null ? { ...information } : {}
  } catch {
    return {}
  } finally {
    await rm(informationFile, { force: true })
  }
}

function provenanceOf(link: string, information: Record<string, unknown>, via: string): Provenance {
  /** Of the fields, the first that is there counts, even when it is blank. */
  const text = (maxLength: number, ...fields: string[]) => {
    const value = fields.map((field) => information[field]).find((given) => typeof given === 'string')
    return (value as string | undefined)?.trim().slice(0, maxLength) || undefined
  }
  const page = text(2000, 'webpage_url')
  const sourceUrl = page && URL.canParse(page) ? page : link
  const details = {
    title: text(300, 'title'),
    author: text(200, 'uploader', 'channel', 'creator'),
    authorUrl: text(2000, 'uploader_url', 'channel_url'),
    sourceId: text(200, 'id'),
    license: text(300, 'license'),
  }
  const known = Object.fromEntries(Object.entries(details).filter(([, value]) => value))
  return { sourceUrl, site: siteOf(sourceUrl), ...known, fetchedAt: new Date().toISOString(), via }
}

export function explainDownloaderError(output: string): ToolbeltError {
  const lines = output.trim().split('\n')
  const line = (lines.findLast((text) => text.startsWith('ERROR:')) ?? lastOf(lines)).replace(
    /^ERROR:\s*/,
    '',
  )
  if (/\bDRM\b/i.test(line)) {
    return new FetchRefusal(
      'This media is DRM-protected, so Quobrix does not download it. Ask the person for a file they have the rights to use.',
    )
  }
  if (WANTS_PERSON.test(line)) {
    return new FetchRefusal(
      `The site wants a sign-in or a bot check for this media (${line.slice(0, 160)}). Quobrix does not sign in or get past checks for you; ask the person for the file.`,
    )
  }
  if (/unsupported url/i.test(line)) {
    return new ToolbeltError(
      'No video or audio was found at this link. For an article or other web page, use quobrix capture.',
    )
  }
  if (TOO_LARGE.test(line)) {
    return new ToolbeltError('The media is larger than 2 GiB; ask for a shorter or smaller version.')
  }
  return new ToolbeltError(`yt-dlp could not fetch it: ${line.slice(0, 300)}`)
}
