/*
 * Draws the frames of a composition onto one canvas and feeds them to a film's video encoder.
 * Opening decides how pictures travel: as pixels with transparency, as the canvas itself, or as
 * planes packed from it, depending on colours, codec and where the canvas lies. Fonts, media and
 * the encoder check go on in the background meanwhile. The caller then adds the track to the film,
 * and drawing waits for that preparation before the loop of pace, render, capture and encode
 * begins.
 */
import { canEncodeVideo, type Output, Quality, type VideoEncodingConfig, VideoSampleSource } from 'mediabunny'
import { context2D } from '@/base/canvas-pool'
import { isSeeThrough } from '@/base/color'
import { createLogger } from '@/base/logger'
import { newReason, TextError } from '@/base/text-error'
import { drawsOnProcessor, requestCachedDevice } from '@/gpu/device'
import { registerCompositionFonts } from '@/text/fonts/composition-fonts'
import { waitingForFilm } from '@/text/fonts/web-fonts'
import type {
  ExportColorSpace,
  ExportComposition,
  ExportRenderer,
  LeftOutItem,
  RenderSettings,
} from '../records'
import { encodesCanvasInBt709, withFilmTags } from './canvas-encoding'
import { CODEC_LABELS, TEN_BIT_CODEC } from './codecs'
import { FrameSampleCapture } from './frame-capture'
import { patchMuxerPackets } from './packet-filter'
import { exportPorts } from './ports'
import { ExportRenderLoop } from './render-loop'
import { holdsLightAboveWhite, isTenBit } from './render-settings'

/**
 * In seconds of film: at 30 frames per second, a key frame at least every 60 frames.
 */
const KEYFRAME_SECONDS = 2
const BLACK = '#000000'
/** Of pictures that wait for the encoder in plain memory, so that those which are quickly drawn make up for the others. */
const MAX_QUEUED_BYTES = 32 * 1024 ** 2

const log = createLogger('ExportPicture')

interface PictureRequest {
  settings: RenderSettings
  composition: ExportComposition
  totalFrames: number
  signal: AbortSignal
  /** What failed beside the picture. */
  getPendingError(): unknown
  onFrame(frame: number): void
  onLeftOut(item: LeftOutItem): void
}

interface FilmPicture {
  renderer: ExportRenderer
  /** Adds the video track. */
  addTo(film: Output): void
  /** Fills it. */
  draw(film: Output, pace: (seconds: number) => Promise<void>): Promise<void>
}

/** Opens all that the picture needs. */
export async function openFilmPicture(request: PictureRequest): Promise<FilmPicture> {
  const { settings, composition, totalFrames, signal, getPendingError, onFrame, onLeftOut } = request
  const { fps, resolution, strictMedia } = settings
  // Decided first, as the encoder settings, the canvas context and the backdrop depend on it.
  const isTransparent = keepsTransparency(settings, composition)
  const encoding = encodingOf(settings, isTransparent)
  const source = new VideoSampleSource(encoding)
  const checking = assertVideoEncoder(settings)
  // The check runs on while other things are opened. This empty handler keeps an early rejection
  // from being reported as unhandled; the awaits of `checking` further down still throw it.
  checking.catch(() => {})
  const canvas = new OffscreenCanvas(resolution.width, resolution.height)
  const workingColorSpace = composition.colorSpace ?? 'srgb'
  const { colorSpace, forceCpuColorConversion } = settings
  // Encoders take planes fastest where no graphics card holds the picture.
  const device = await requestCachedDevice()
  // True when drawing is done by the processor anyway. Ten-bit and transparent films are left out,
  // as they do not go through the eight-bit planes.
  const isInMemory = !isTransparent && !isTenBit(colorSpace) && device !== null && drawsOnProcessor(device)
  const context = context2D(canvas, {
    colorSpace: workingColorSpace,
    alpha: isTransparent,
    willReadFrequently: isInMemory,
    // Without a GPU the light above white has no other way into the film.
    ...(!device && holdsLightAboveWhite(colorSpace) && { colorType: 'float16' }),
  })
  // Canvas and film agree on sRGB, so that no conversion between colour spaces is needed.
  const hasFilmColors = colorSpace === 'srgb' && workingColorSpace === 'srgb'
  // The probe below uses the encoder, so an unsupported one is told first with its proper message.
  // For a canvas in memory the check is awaited with `opening`.
  if (!isInMemory) await checking
  const encodesCanvas =
    hasFilmColors && (isTransparent || (!isInMemory && (await encodesCanvasInBt709(canvas, encoding))))
  // Black stands before the spread, so that a matte colour set in the composition replaces it. A
  // transparent film gets none, since it would fill what should stay see-through.
  const film = isTransparent ? composition : { matteColor: BLACK, ...composition }
  const renderer = await exportPorts.createCompositionRenderer(film, canvas, context, { strictMedia })
  // While the sound is set up; what fails is told when the first frame is drawn.
  const opening = Promise.all([
    waitingForFilm(() => registerCompositionFonts(composition)),
    renderer.preload({ signal }),
    checking,
  ])
  // As with `checking`: `draw` awaits the same promise and gets the error there.
  opening.catch(() => {})
  const { captureSample, taker, timings } = FrameSampleCapture({
    canvas,
    context,
    fps,
    colorSpace,
    workingColorSpace,
    renderer,
    forceCpuColorConversion,
    encodesCanvas,
    isTransparent,
  })

  return {
    renderer,
    addTo(film) {
      // Tracks can only be added before the film starts, which is why this is apart from drawing.
      film.addVideoTrack(source, { frameRate: fps })
      patchMuxerPackets(film, { videoCodec: settings.codec })
    },
    async draw(film, pace) {
      // Throws here if preloading or the encoder check failed. Missing fonts do not stop the film;
      // the items that use them are reported.
      const [missingFonts] = await opening
      for (const { itemId, family } of missingFonts) {
        onLeftOut({ itemId, reason: newReason('errors.fontReplaced', { family }) })
      }
      await ExportRenderLoop({
        totalFrames,
        signal,
        getPendingError,
        async renderFrame(frame) {
          // Waits before drawing, with the position in seconds: frame 45 at 30 frames per second
          // asks for 1.5.
          await pace(frame / fps)
          // A decoder on a graphics card has few pictures, and would wait for the encoder.
          const mayTake = isInMemory && hasFilmColors
          await renderer.renderFrame(sourceFrame(frame, fps, composition.fps), mayTake ? taker : undefined)
        },
        captureSample,
        // Undefined leaves later key frames to the interval in the encoding. The queue below is
        // counted in pictures of 1.5 bytes a pixel: at 1920 × 1080 one takes 3,110,400 bytes, so
        // the 32 MiB hold about 10.8 of them, at 3840 × 2160 about 2.7.
        encodeSample: (sample, isFirstFrame) => source.add(sample, { keyFrame: isFirstFrame || undefined }),
        encodeQueueSize: isInMemory ? MAX_QUEUED_BYTES / (1.5 * resolution.width * resolution.height) : 1,
        onAbort: () => film.cancel(),
        onFrameProgress: onFrame,
      })
      await renderer.confirmFrame()
      // No more pictures come, so the film need not wait for this track when it interleaves the
      // others.
      source.close()
      log.info('All frames are drawn', timings)
    },
  }
}

async function assertVideoEncoder({ codec, colorSpace, resolution, fps, videoBitrate }: RenderSettings) {
  const rates = { quality: new Quality({ bitrate: videoBitrate }), frameRate: fps }
  // Asked with the real size, rate and bitrate, because an encoder may take a codec at one size
  // and refuse it at a larger one.
  if (await canEncodeVideo(codec, { ...resolution, ...profileOf(colorSpace), ...rates })) return
  const size = `${resolution.width} × ${resolution.height}`
  throw new TextError(newReason('errors.videoEncoder', { codec: CODEC_LABELS[codec], size }))
}

function profileOf(colorSpace: ExportColorSpace) {
  // With eight bits the codec string is left to the library, which derives it from size and
  // bitrate.
  return isTenBit(colorSpace) ? { fullCodecString: TEN_BIT_CODEC } : {}
}

function encodingOf(
  { codec, colorSpace, videoBitrate, deterministic }: RenderSettings,
  isTransparent: boolean,
): VideoEncodingConfig {
  // The software encoder is preferred for deterministic films, because hardware encoders differ
  // from machine to machine.
  return withFilmTags({
    codec,
    ...profileOf(colorSpace),
    quality: new Quality({ bitrate: videoBitrate }),
    keyFrameInterval: KEYFRAME_SECONDS,
    sizeChangeBehavior: 'passThrough',
    alpha: isTransparent ? 'keep' : 'discard',
    ...(deterministic && { hardwareAcceleration: 'prefer-software' }),
  })
}

function keepsTransparency({ container, codec, colorSpace }: RenderSettings, composition: ExportComposition) {
  // All conditions must hold: VP9 in an MP4, or a background that is not see-through, gives an
  // opaque film.
  const holdsAlpha = (container === 'webm' || container === 'mkv') && (codec === 'vp9' || codec === 'vp8')
  return holdsAlpha && colorSpace === 'srgb' && isSeeThrough(composition.backgroundColor)
}

/** The frame of the composition on screen when the film shows its own. */
function sourceFrame(frame: number, fps: number, compositionFps: number): number {
  // A composition of 24 frames per second in a film of 60 shows frame 1 at film frame 3, since 3 ×
  // 24 / 60 is 1.2. The small addend keeps a quotient that rounding left just under a whole number
  // from falling to the frame before.
  return fps === compositionFps ? frame : Math.floor((frame * compositionFps) / fps + 1e-6)
}
