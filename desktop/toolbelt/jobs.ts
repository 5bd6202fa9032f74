import { stat } from 'node:fs/promises'
import { basename } from 'node:path'
import {
  type ToolbeltJobAnswer,
  type ToolbeltJobRequest,
  toolbeltJobRequestSchema,
} from '@quobrix/desktop-bridge/toolbelt'
import { runProgram } from '@/headless/lib/outside-programs'
import { clientSignal } from '@/headless/lib/progress'
import type { HeadlessToolbelt } from '../../cli/settings'
import { capturePage } from './capture-page'
import type { OpenCaptureWindow } from './capture-window'
import { FetchRefusal, ToolbeltError } from './errors'
import { fetchMedia } from './fetch-media'
import { type AddressRule, isPublicAddress } from './public-addresses'
import { Toolbelt, type ToolbeltOptions } from './toolbelt'
import { runToolbeltCommand } from './toolbelt-command'

type WorkRequest = Exclude<ToolbeltJobRequest, { op: 'cancel' }>
type WithoutFolder<Request> = Request extends unknown ? Omit<Request, 'key' | 'session' | 'out'> : never

/** The folder that the person has granted; fails for any other. */
export type ResolveFolder = (session: string, out: WorkRequest['out']) => Promise<string>

/** Fetches links and captures pages, one job a key. */
export class ToolbeltJobs {
  readonly #running = new Map<string, AbortController>()

  constructor(
    private readonly toolbelt: Toolbelt,
    private readonly resolveFolder: ResolveFolder,
    private readonly openWindow: OpenCaptureWindow,
    private readonly isAllowed: AddressRule = isPublicAddress,
  ) {}

  /** Answers what the page of the window asks, which is checked here. */
  async request(asked: unknown): Promise<ToolbeltJobAnswer> {
    const read = toolbeltJobRequestSchema.safeParse(asked)
    if (!read.success) return { op: 'error', refused: false, message: 'This toolbelt request is not valid.' }
    const request = read.data
    const { key } = request
    const running = this.#running.get(key)
    if (request.op === 'cancel') {
      running?.abort()
      return { op: 'cancel', cancelled: running !== undefined }
    }
    if (running) return { op: 'error', refused: false, message: 'This fetch is already running.' }
    const job = new AbortController()
    this.#running.set(key, job)
    try {
      const folder = await this.resolveFolder(request.session, request.out)
      if (!(await stat(folder)).isDirectory()) throw new ToolbeltError('The output is not a folder.')
      return await this.perform(request, folder, job.signal)
    } catch (error) {
      return toAnswer(error)
    } finally {
      this.#running.delete(key)
    }
  }

  async perform(
    request: WithoutFolder<WorkRequest>,
    folder: string,
    signal?: AbortSignal,
  ): Promise<ToolbeltJobAnswer> {
    try {
      if (request.op === 'fetch') {
        const { url, audioOnly, maxHeight } = request
        const { file, provenance } = await fetchMedia({
          url,
          audioOnly,
          maxHeight,
          out: folder,
          signal,
          isAllowed: this.isAllowed,
          executable: (name) =>
            name === 'ffmpeg' ? this.toolbelt.installed(name) : this.toolbelt.executable(name),
          downloaderVersion: () => this.toolbelt.versionOf('yt-dlp'),
        })
        return { op: 'fetch', file: basename(file), provenance }
      }
      const { url, width, height, maxScreens, scrollSeconds } = request
      const window = await this.openWindow(width, height)
      const options = { url, out: folder, maxScreens, scrollSeconds, signal }
      return { op: 'capture', ...(await capturePage(window, options)) }
    } catch (error) {
      return toAnswer(error)
    }
  }
}

/** Other failures are no answers. */
function toAnswer(error: unknown): ToolbeltJobAnswer {
  if (!(error instanceof ToolbeltError)) throw error
  return { op: 'error', refused: error instanceof FetchRefusal, message: error.message }
}

/** Even sides, and the colours of video instead of those of JPEG pictures, which players would take them for. */
const VIDEO_FORM = 'crop=trunc(iw/2)*2:trunc(ih/2)*2,scale=out_color_matrix=bt709:out_range=tv'

/** The same jobs for the command line, which names its folders itself. */
export function headlessToolbelt(
  options: ToolbeltOptions,
  openWindow: OpenCaptureWindow,
  isAllowed?: AddressRule,
): HeadlessToolbelt & { bin: string } {
  const toolbelt = new Toolbelt(options)
  const prepared = toolbelt.prepare().catch(() => {})
  const refuseFolder: ResolveFolder = async () => {
    throw new ToolbeltError('Headless commands name their folder.')
  }
  const jobs = new ToolbeltJobs(toolbelt, refuseFolder, openWindow, isAllowed)
  return {
    bin: toolbelt.bin,
    async command(words) {
      await prepared
      return runToolbeltCommand(toolbelt, words)
    },
    perform: (request, folder) => jobs.perform(request, folder, clientSignal()),
    encodeFrames: (pattern, fps, file) => encodeFrames(toolbelt, pattern, fps, file),
  }
}

async function encodeFrames(toolbelt: Toolbelt, pattern: string, fps: number, file: string): Promise<void> {
  const ffmpeg = await toolbelt.installed('ffmpeg')
  if (!ffmpeg) throw new ToolbeltError('This build of Quobrix does not carry ffmpeg.')
  const isMac = process.platform === 'darwin'
  const codec = isMac ? 'h264_videotoolbox' : 'libx264'
  await runProgram(ffmpeg, [
    ...['-v', 'error', '-y', '-framerate', String(fps), '-i', pattern],
    ...['-vf', VIDEO_FORM, '-c:v', codec, '-b:v', '12M', '-pix_fmt', 'yuv420p'],
    ...['-colorspace', 'bt709', '-color_primaries', 'bt709', '-color_trc', 'bt709'],
    ...['-movflags', '+faststart', file],
  ]).catch((error: Error) => {
    const encoder = isMac ? ' with VideoToolbox' : ''
    throw new ToolbeltError(`ffmpeg could not encode the scroll video${encoder}: ${error.message}`)
  })
}
