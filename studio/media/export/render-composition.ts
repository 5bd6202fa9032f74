import * as mediabunny from 'mediabunny'
import { createLogger } from '@/base/logger'
import type { StorageScope } from '@/storage/records'
import { jobScope } from '@/storage/workspace/storage-scope'
import { registerCompositionFonts } from '@/text/fonts/composition-fonts'
import type { ExportComposition, LeftOutItem, RenderResult, RenderSettings } from '../records'
import { canEncodeExportAudio } from './audio-encoders'
import { createMp4PrimingEditor } from './audio-priming'
import { copyExportAudio, encodeCompositionAudio, hasItemsWithSound, prepareAudioCopy } from './audio-track'
import { CODEC_LABELS, exportMimeType } from './codecs'
import { createOutputFormat } from './containers'
import { exportFailure, isAbortError } from './failures'
import { FrameSampleCapture } from './frame-capture'
import { retagH264Transfer } from './h264-transfer'
import { createExportOutput, type ExportOutput } from './output'
import { createExportPacer } from './pacer'
import { patchMuxerPackets } from './packet-filter'
import { exportPorts } from './ports'
import { ExportRenderLoop } from './render-loop'

const KEYFRAME_SECONDS = 2
/** How far picture and sound may run apart; what is ahead waits in memory, encoded. */
const MAX_LEAD_SECONDS = 30
/** What is left when the last frame has been drawn. */
const DRAWN_PERCENT = 96

const log = createLogger('ExportRender')

export interface RenderJob {
  settings: RenderSettings
  composition: ExportComposition
  /** Percent. */
  onProgress?(value: number): void
  signal: AbortSignal
  scope: StorageScope
}

/** A composition as a film with its sound; the same in page and worker. */
export async function renderComposition(job: RenderJob): Promise<RenderResult> {
  const { settings } = job
  const mimeType = exportMimeType(settings.container, settings.codec)
  const scope = jobScope(job.scope, job.signal)
  await assertEncodable(settings)
  const output = await createExportOutput(mediabunny, `film.${settings.container}`, mimeType, scope)
  try {
    const { leftOut, duration } = await writeFilm(job, scope, output)
    return { ...(await output.complete()), mimeType, duration, leftOut }
  } catch (error) {
    await output.discard()
    if (job.signal.aborted && !isAbortError(error)) throw new DOMException('Render cancelled', 'AbortError')
    throw exportFailure(error)
  }
}

async function writeFilm(
  { settings, composition, onProgress, signal }: RenderJob,
  scope: StorageScope,
  { target, kind, replace }: ExportOutput,
): Promise<Pick<RenderResult, 'leftOut' | 'duration'>> {
  const { container, fps, strictMedia = false } = settings
  const totalFrames = Math.max(1, Math.round((composition.durationInFrames * fps) / composition.fps))
  const duration = totalFrames / fps
  const leftOut = new Map<string, LeftOutItem>()
  const noteLeftOut = (item: LeftOutItem) => {
    if (!leftOut.has(item.itemId)) leftOut.set(item.itemId, item)
  }
  // One failure ends all that runs beside it.
  const failing = new AbortController()
  const running = AbortSignal.any([signal, scope.signal, failing.signal])

  const isInMemory = kind === 'buffer'
  const priming = createMp4PrimingEditor(replace, isInMemory)
  const format = createOutputFormat(container, { fastStart: isInMemory, onMoov: priming.onMoov })
  const film = new mediabunny.Output({ format, target })
  // Equal projects give equal files.
  film.setMetadataTags({ creationTime: null })
  const picture = videoSourceOf(settings)
  film.addVideoTrack(picture, { frameRate: fps })
  const sound = await openSound()

  async function openSound() {
    const { canvasAudio } = exportPorts
    if (!(await composesSound(composition, strictMedia, running))) return null
    const codec = settings.audioCodec
    const copy = await prepareAudioCopy({
      canvasAudio,
      composition,
      scope,
      supportedCodecs: [codec],
      takesPriming: format.negativeTimestampSupport === 'full',
    })
    if (copy) {
      film.addAudioTrack(copy.source)
      return { encode: () => copyExportAudio({ prepared: copy, signal: running, pace }), close: () => {} }
    }
    if (!(await canEncodeExportAudio(codec, { bitrate: settings.audioBitrate }))) {
      throw new Error(`This browser cannot write ${codec.toUpperCase()} sound. Choose another format.`)
    }
    const config = { codec, quality: new mediabunny.Quality({ bitrate: settings.audioBitrate }) }
    const source = new mediabunny.AudioSampleSource(config)
    film.addAudioTrack(source)
    if (codec === 'aac' && format instanceof mediabunny.IsobmffOutputFormat) {
      priming.start(config, { sampleRate: 48_000, numberOfChannels: 2 })
    }
    const encode = () =>
      encodeCompositionAudio({
        ...{ audioSource: source, sampleType: mediabunny.AudioSample, canvasAudio, composition },
        ...{ signal: running, pace, strictMedia, onLeftOut: noteLeftOut },
        useWindowedAudio: true,
      })
    return { encode, close: () => source.close() }
  }

  const pacer = createExportPacer(sound ? ['picture', 'sound'] : ['picture'], MAX_LEAD_SECONDS, running)
  function pace(seconds: number): Promise<void> {
    return pacer.reach('sound', seconds)
  }

  const { width, height } = settings.resolution
  const canvas = new OffscreenCanvas(width, height)
  const isTransparent = keepsTransparency(settings, composition)
  const colorSpace = composition.colorSpace ?? 'srgb'
  const context = canvas.getContext('2d', { colorSpace, alpha: isTransparent })!
  const renderer = await exportPorts.createCompositionRenderer(composition, canvas, context, { strictMedia })

  async function drawFrames(): Promise<void> {
    await registerCompositionFonts(composition)
    await renderer.preload({ signal: running })
    const { captureSample } = FrameSampleCapture({
      ...{ canvas, context, fps, colorSpace: settings.colorSpace },
      workingColorSpace: colorSpace,
    })
    await ExportRenderLoop({
      totalFrames,
      signal: running,
      async renderFrame(frame) {
        await pacer.reach('picture', frame / fps)
        await renderer.renderFrame(Math.floor((frame * composition.fps) / fps + 1e-6))
      },
      captureSample,
      encodeSample: (sample, isFirst) => picture.add(sample, isFirst ? { keyFrame: true } : undefined),
      onFrameProgress: (frame) => onProgress?.(((frame + 1) / totalFrames) * DRAWN_PERCENT),
    })
    pacer.close('picture')
    picture.close()
  }

  async function encodeSound(): Promise<void> {
    await sound?.encode()
    pacer.close('sound')
    sound?.close()
  }

  const stopOthers = (error: unknown) => {
    failing.abort()
    throw error
  }
  try {
    await film.start()
    const work = [drawFrames().catch(stopOthers), encodeSound().catch(stopOthers)]
    const failures = (await Promise.allSettled(work)).flatMap((result) =>
      result.status === 'rejected' ? [result.reason] : [],
    )
    const failure = failures.find((reason) => !isAbortError(reason)) ?? failures[0]
    if (failure) throw failure
    renderer.getLeftOut().forEach(noteLeftOut)
    if (sound) await priming.finish(duration)
    await film.finalize()
    onProgress?.(100)
    return { leftOut: [...leftOut.values()], duration }
  } catch (error) {
    await film.cancel().catch((reason) => log.debug('The film was already closed', reason))
    throw error
  } finally {
    renderer.dispose()
  }
}
