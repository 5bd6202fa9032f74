/*
 * Decides whether an export can take over the encoded streams of one file, and carries that out.
 * The planning goes from cheap to costly: settings and timeline first, then the picture track of
 * the opened file, then its sound. Any doubt or error gives null, which means that the film has to
 * be rendered. The plan holds only an address and a way for the sound, so the copy opens the file
 * anew, and both close their input however they end.
 */
import {
  ALL_FORMATS,
  Conversion,
  type ConversionAudioOptions,
  Input,
  type InputAudioTrack,
  type Output,
  Quality,
} from 'mediabunny'
import { pictureTraits } from '@/document/core/picture-traits'
import { clipSourceTiming } from '@/document/core/source-window'
import { visibleTracks } from '@/document/core/tracks'
import type { TimelineItem } from '@/document/records'
import { markerTriggersFor } from '@/document/values/marker-effects'
import { isAtRest } from '@/document/values/resting-transform'
import { hdrSourceColorOf } from '@/effects/hdr-signal'
import type { ExportComposition, RenderSettings } from '../records'
import { mediaSourceOfUrl } from '../workers/media-source'
import { canEncodeExportAudio } from './audio-encoders'
import { createOutputFormat } from './containers'
import { exportPorts } from './ports'

/**
 * In frames a second. A film of 29.97 differs from 30 by 0.03 and is rendered.
 */
const FRAME_RATE_TOLERANCE = 0.01
/**
 * Rate and bitrate are judged from about this many packets, so a long file needn't be read whole.
 */
const COUNTED_PACKETS = 100

export interface SmartCopyPlan {
  src: string
  /** Null for a film without sound. */
  sound: AudioRoute | null
}

/** The one file that a film shows from start to end as it is; null when anything has to be rendered. */
export async function planSmartCopy(
  composition: ExportComposition,
  settings: RenderSettings,
): Promise<SmartCopyPlan | null> {
  if (!settings.smartCopy || settings.colorSpace !== 'srgb') return null
  const items = visibleTracks(composition.tracks).flatMap((track) => track.items)
  // Anything visible besides sound counts as picture, so a title or a second clip rules out a
  // copy. Audio items stay in `items` for the check of silence below.
  const [clip, ...others] = items.filter((item) => item.type !== 'audio')
  if (!clip?.src || others.length > 0 || !isUntouched(clip, composition)) return null

  const input = new Input({ source: mediaSourceOfUrl(clip.src), formats: ALL_FORMATS })
  try {
    const track = await input.getPrimaryVideoTrack()
    if (!track || (await track.getCodec()) !== settings.codec) return null
    // A copy would keep light and transparency that the film is to be written without.
    if (hdrSourceColorOf(await track.getColorSpace()) || (await track.canBeTransparent())) return null
    const seconds = composition.durationInFrames / composition.fps
    // Half an output frame of leeway: at 30 fps about 0.017 seconds, so a film that is one frame
    // longer no longer fits.
    const isSameLength = Math.abs((await track.computeDuration()) - seconds) < 0.5 / settings.fps
    const isSameSize =
      (await track.getDisplayWidth()) === settings.resolution.width &&
      (await track.getDisplayHeight()) === settings.resolution.height
    const { averagePacketRate, averageBitrate } = await track.computePacketStats(COUNTED_PACKETS)
    const isSameRate = Math.abs(averagePacketRate - settings.fps) < FRAME_RATE_TOLERANCE
    // Higher qualities take the file at any bitrate, as a new encoding could only lose detail.
    const wantsSmallFile = settings.quality === 'low' || settings.quality === 'medium'
    const isTooLarge = wantsSmallFile && averageBitrate > settings.videoBitrate
    if (!isSameSize || !isSameLength || !isSameRate || isTooLarge) return null
    const { canvasAudio } = exportPorts
    const soundTrack = await input.getPrimaryAudioTrack()
    // Holds only if nothing could sound: no track in the file, no separate sound file and no audio
    // item beside the clip. The audio ports needn't be asked then.
    const isSilent = !soundTrack && !clip.audioSrc && items.length === 1
    const sound = isSilent ? null : canvasAudio.getAudioPacketPassthroughPlan(composition)
    // With a plan, the sound has to come from the very file that is copied. Without one, a
    // composition that is still heard needs mixing, while a muted one is copied with its sound
    // dropped.
    const hasOtherSound = sound
      ? sound.src !== clip.src || !soundTrack
      : !isSilent && (await canvasAudio.hasCompositionAudio(composition))
    if (hasOtherSound) return null
    if (!sound || !soundTrack) return { src: clip.src, sound: null }
    const { negativeTimestampSupport } = createOutputFormat(settings.container)
    // A container that can store negative times takes any start; for the others the sound may not
    // begin before zero.
    const startLimit = negativeTimestampSupport === 'full' ? Number.NEGATIVE_INFINITY : 0
    const { audioBitrate, container } = settings
    const route = await chooseAudioRoute(soundTrack, startLimit, audioBitrate, container)
    return route && { src: clip.src, sound: route }
  } catch {
    // A file that can't be opened or read is no failure of the export, only a reason to render.
    return null
  } finally {
    input.dispose()
  }
}

/** Moves the streams into another file without decoding them. */
export async function copyFilm(
  film: Output,
  plan: SmartCopyPlan,
  signal: AbortSignal,
  onProgress?: (percent: number) => void,
): Promise<void> {
  const input = new Input({ source: mediaSourceOfUrl(plan.src), formats: ALL_FORMATS })
  try {
    // Without a route for the sound, its track is discarded explicitly, as a conversion would
    // otherwise carry it over.
    const conversion = await Conversion.init({
      input,
      output: film,
      tracks: 'primary',
      tags: { creationTime: null },
      audio: plan.sound?.options ?? { discard: true },
      showWarnings: false,
    })
    // Mediabunny counts from 0 to 1, the callback in percent.
    conversion.onProgress = (progress) => onProgress?.(progress * 100)
    // Canceling makes `execute` reject, so an aborted copy ends as an error and not as a finished
    // film.
    const cancel = () => void conversion.cancel()
    signal.addEventListener('abort', cancel, { once: true })
    await conversion.execute()
    signal.removeEventListener('abort', cancel)
  } finally {
    input.dispose()
  }
}

/**
 * `options` is what the conversion gets. `encode` describes the new AAC stream and is null when
 * the packets are kept.
 */
interface AudioRoute {
  options: ConversionAudioOptions
  encode: { codec: 'aac'; bitrate: number; sampleRate: number; numberOfChannels: number } | null
  route: 'remux-copy' | 'remux-aac'
}

/** How the sound of a copied film gets along: as it is, unless it starts before the container can tell. */
async function chooseAudioRoute(
  track: Pick<InputAudioTrack, 'getFirstTimestamp' | 'getSampleRate' | 'getNumberOfChannels'>,
  startLimit: number,
  bitrate: number,
  container: string,
): Promise<AudioRoute | null> {
  if ((await track.getFirstTimestamp()) >= startLimit) {
    return { options: { forceTranscode: false }, encode: null, route: 'remux-copy' }
  }
  // Only these two get newly encoded sound; elsewhere an early start means that the whole film is
  // rendered.
  if (container !== 'mp4' && container !== 'mov') return null
  const [sampleRate, numberOfChannels] = await Promise.all([
    track.getSampleRate(),
    track.getNumberOfChannels(),
  ])
  const encode = { codec: 'aac', bitrate, sampleRate, numberOfChannels } as const
  // Asked with the file's own sample rate and channels, since the new stream keeps both. Without
  // an encoder there is no plan.
  if (!(await canEncodeExportAudio('aac', encode))) return null
  return { options: { codec: 'aac', quality: new Quality({ bitrate }) }, encode, route: 'remux-aac' }
}

/**
 * True only if the clip fills the composition and nothing alters its picture. It looks at the
 * timeline alone; whether the file really has that length is measured in `planSmartCopy`.
 */
function isUntouched(clip: TimelineItem, composition: ExportComposition): boolean {
  // The transform is judged apart, since one at rest is allowed.
  const { transform, ...fields } = clip
  const { sourceStart, sourceEnd, sourceDuration } = clipSourceTiming(clip)
  const { durationInFrames, keyframes, markers = [] } = composition
  // An unknown source end or length counts as that of the composition. With 30 frames on the
  // timeline, a source of 45 and no known end, 30 is not 45 and the clip is not whole.
  const isWhole =
    clip.type === 'video' &&
    clip.from === 0 &&
    clip.durationInFrames === durationInFrames &&
    sourceStart === 0 &&
    (sourceEnd ?? durationInFrames) === (sourceDuration ?? durationInFrames)
  // Keyframes and zoom markers are kept outside the clip, so both are searched for its id.
  return (
    isWhole &&
    (!transform || isAtRest(transform, composition)) &&
    pictureTraits(fields as TimelineItem).size === 0 &&
    !keyframes.some(({ itemId }) => itemId === clip.id) &&
    markerTriggersFor(markers, clip.id, 'zoom', clip.originId).length === 0
  )
}
