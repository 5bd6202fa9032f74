/*
 * Tells before an export starts whether it can run, with what settings and where it will probably
 * render. The assessment first resolves the person's settings to ones the browser can encode, then
 * lets several helpers append findings to one shared list of checks. One finding of severity
 * `error` is enough to forbid the export; the others just inform. Resolving can also be used by
 * itself, and reports failure as a value instead of throwing. Texts are carried as keys with
 * parameters, so nothing here is translated except the message of a settings error.
 */
import { containerOfCodec, type VideoCodec } from '@quobrix/agent-core/export-formats'
import type { Reason } from '@quobrix/desktop-bridge/reason'
import { errorText, newReason } from '@/base/text-error'
import type { TextIn, TextKey } from '@/base/translate'
import type { ExportComposition, ExportSettings, RenderSettings } from '../records'
import { canEncodeExportAudio } from './audio-encoders'
import { hasItemsWithSound } from './audio-track'
import { findVideoCodecs } from './codec-probe'
import { CODEC_LABELS, chooseVideoCodec, holdsVideoCodec } from './codecs'
import { hasAnimatedImageItems } from './export-worker'
import { prepareExportComposition } from './prepare-composition'
import { buildRenderSettings, isTenBit, renderSettingsProblem, withCodec } from './render-settings'
import { planSmartCopy } from './smart-copy'

/**
 * `id` is the stable name; the text keys are derived from it in `check`. A check without a
 * `fixKey` offers no remedy.
 */
export interface ExportCheck {
  id: string
  severity: 'ok' | 'info' | 'warning' | 'error'
  /** Keys of interface texts, as the next ones. */
  titleKey: TextKey
  titleParams?: Record<string, string>
  detailKey: TextKey
  detailParams?: Record<string, string>
  fixKey?: TextKey
  fixParams?: Record<string, string>
}

/**
 * `canExport` follows from `checks` alone, while the path is a forecast and doesn't forbid
 * anything.
 */
export interface ExportPreflightResult {
  canExport: boolean
  predictedRenderPath: 'worker' | 'main-thread' | 'smart-copy'
  /** Of the film. */
  estimatedDurationSeconds: number
  checks: ExportCheck[]
}

/**
 * The codec list is missing when the answer was found before codecs mattered: for sound alone and
 * for settings that are invalid in themselves. `codecFallback` is set just when another codec
 * replaces the wanted one.
 */
export type ResolvedExportSettings =
  | { clientSettings: RenderSettings; supportedVideoCodecs?: VideoCodec[]; codecFallback?: VideoCodec }
  | { error: Reason; supportedVideoCodecs?: VideoCodec[] }

/** Everything that may stand in the way of an export, told before it starts. */
export async function assessExportPreflight(request: {
  settings: ExportSettings
  fps: number
  composition: ExportComposition
  durationFrames: number
  brokenMediaIds: readonly string[]
}): Promise<ExportPreflightResult> {
  const { settings, fps, composition, durationFrames, brokenMediaIds } = request
  const checks: ExportCheck[] = []
  const resolved = await resolveExportSettings(settings, fps)
  // The setting is tested first, so that the media addresses are gathered for a plan only when
  // copying was asked for. A plan of null means that the film has to be encoded after all.
  const smartCopyActive =
    'clientSettings' in resolved &&
    resolved.clientSettings.smartCopy === true &&
    (await planSmartCopy(
      await prepareExportComposition(composition, resolved.clientSettings.colorSpace),
      resolved.clientSettings,
    )) !== null
  // Codec and sound checks need resolved settings, so an error here replaces them. The checks
  // further down still run and are told along with it.
  if ('error' in resolved)
    checks.push(check('settings-invalid', 'error', { message: errorText(resolved.error) }))
  else {
    pushCodecCheck(checks, resolved, smartCopyActive)
    const audioCheck = await checkExportAudioCodec(resolved.clientSettings, composition)
    if (audioCheck) checks.push(audioCheck)
  }
  // Written as a negation so that NaN is caught too, which `durationFrames <= 0` would let
  // through.
  if (!(durationFrames > 0)) checks.push(check('nothing-to-export', 'error'))
  if (brokenMediaIds.length > 0) {
    checks.push(check('media-missing', 'warning', { count: String(brokenMediaIds.length) }, true))
  }
  // Must come before the result is built, because it appends its own check to the same list.
  const predictedRenderPath = predictRenderPath({
    smartCopyActive,
    workerAvailable: typeof Worker !== 'undefined',
    settings,
    composition,
    checks,
  })
  return {
    canExport: checks.every(({ severity }) => severity !== 'error'),
    predictedRenderPath,
    estimatedDurationSeconds: durationFrames / fps,
    checks,
  }
}

/** Settings that this browser can encode, or why there are none. Give the list to skip the probe. */
export async function resolveExportSettings(
  settings: ExportSettings,
  fps: number,
  supportedCodecs?: VideoCodec[],
): Promise<ResolvedExportSettings> {
  // The order matters: settings that contradict themselves are refused for sound as well, and
  // sound alone then returns before any video codec is probed.
  const clientSettings = buildRenderSettings(settings, fps)
  const problem = renderSettingsProblem(clientSettings)
  if (problem) return { error: problem }
  if (settings.mode === 'audio') return { clientSettings }

  const { codec, container, resolution, videoBitrate } = clientSettings
  // Ten bits have one codec alone.
  const isFixed = isTenBit(clientSettings.colorSpace)
  // The probe is asked about this very size and bitrate, as an encoder may manage a codec at one
  // size and not at another.
  const wanted = isFixed ? 'ten bits' : { ...resolution, bitrate: videoBitrate }
  // An empty list handed in is an answer and isn't probed again.
  const supportedVideoCodecs = supportedCodecs ?? (await findVideoCodecs(wanted))
  // Both must hold. With h264 asked for in WebM, avc may well be encodable, but WebM doesn't hold
  // it, so the search goes on and ends at vp9.
  if (supportedVideoCodecs.includes(codec) && holdsVideoCodec(container, codec)) {
    return { clientSettings, supportedVideoCodecs }
  }
  // Ten bits get no substitute, since another codec would lose them.
  const fitting = isFixed ? null : chooseVideoCodec(supportedVideoCodecs, container)
  // A container that nobody chose gives way to the codec's own.
  const keepsContainer = settings.videoContainer || (fitting && containerOfCodec(fitting) === container)
  // Say h264 was asked for without a container and just vp9 can be encoded: vp9's own container is
  // WebM and not MP4, so this is null and the container may change below.
  const sameContainer = keepsContainer ? fitting : null
  // A container that the person chose is never swapped silently, and ten bits have nothing to fall
  // back to. Both end in a refusal that names the container.
  if (!sameContainer && (settings.videoContainer || isFixed)) {
    const name = container.toUpperCase()
    const error = newReason('errors.exportFormat', { name })
    return { error, supportedVideoCodecs }
  }
  // Without a fitting codec the search is repeated over the whole list, with no container to limit
  // it.
  const codecFallback = sameContainer ?? chooseVideoCodec(supportedVideoCodecs)
  if (!codecFallback) {
    return { error: newReason('errors.exportCodecs'), supportedVideoCodecs }
  }
  // Codec and container change together, and `withCodec` gets both: in the tests, h264 with vp9
  // alone gives vp9, webm and opus.
  const nextContainer = sameContainer ? container : containerOfCodec(codecFallback)
  return {
    clientSettings: withCodec(clientSettings, codecFallback, nextContainer),
    codecFallback,
    supportedVideoCodecs,
  }
}

/** Nothing for a film without sound, and for sound alone. */
export async function checkExportAudioCodec(
  { mode, container, audioCodec, audioBitrate }: RenderSettings,
  composition: ExportComposition,
  isEncodable?: boolean,
): Promise<ExportCheck | null> {
  // Returns before the encoder is asked, so a silent film isn't refused for a sound codec that it
  // doesn't need.
  if (mode === 'audio' || !hasItemsWithSound(composition)) return null
  const isSupported = isEncodable ?? (await canEncodeExportAudio(audioCodec, { bitrate: audioBitrate }))
  const params = { codec: audioCodec.toUpperCase(), container: container.toUpperCase() }
  return isSupported
    ? check('audio-codec-supported', 'ok', params)
    : check('audio-codec-unavailable', 'error', params, true)
}

/**
 * Adds exactly one check. A smart copy is looked at first, because a film that is copied doesn't
 * depend on the codec that encoding would have used.
 */
function pushCodecCheck(
  checks: ExportCheck[],
  resolved: Extract<ResolvedExportSettings, { clientSettings: RenderSettings }>,
  smartCopyActive: boolean,
): void {
  const { clientSettings, codecFallback } = resolved
  const container = clientSettings.container.toUpperCase()
  if (smartCopyActive) checks.push(check('smart-copy-ready', 'ok'))
  else if (clientSettings.mode === 'audio') {
    const codec = clientSettings.audioCodec.toUpperCase()
    checks.push(check('audio-export-ready', 'ok', { container, codec }))
  } else if (codecFallback) {
    const params = { codec: CODEC_LABELS[codecFallback], container }
    checks.push(check('video-codec-fallback', 'warning', params, true))
  } else {
    const params = { codec: CODEC_LABELS[clientSettings.codec], container }
    checks.push(check('video-codec-supported', 'ok', params))
  }
}

/** The worker may refuse more than is told here, and the page then renders. */
export function predictRenderPath(request: {
  smartCopyActive: boolean
  workerAvailable: boolean
  settings: Pick<ExportSettings, 'mode'>
  composition: ExportComposition
  checks: ExportCheck[]
}): ExportPreflightResult['predictedRenderPath'] {
  const { smartCopyActive, workerAvailable, settings, composition, checks } = request
  // No check is added here, as `pushCodecCheck` has already told of the copy.
  if (smartCopyActive) return 'smart-copy'
  // Rendering on the page is a detour and no obstacle, so neither fallback has severity `error`.
  if (!workerAvailable) {
    checks.push(check('worker-unavailable-fallback', 'info', undefined, true))
    return 'main-thread'
  }
  // Animated images matter only when pictures are drawn; an export of sound stays in the worker.
  if (settings.mode === 'video' && hasAnimatedImageItems(composition)) {
    checks.push(check('worker-animated-image-fallback', 'warning', undefined, true))
    return 'main-thread'
  }
  checks.push(check('worker-export-ready', 'ok'))
  return 'worker'
}

/**
 * Takes the ids from the interface texts: a text `smart-copy-ready.title` yields
 * `smart-copy-ready`. A check whose title text is missing therefore fails to compile.
 */
type CheckId =
  TextIn<'export.preflight.checks'> extends infer Name
    ? Name extends `${infer Id}.title`
      ? Id
      : never
    : never

/**
 * The title and detail keys are checked by the compiler, but the fix key is cast. Whoever passes
 * `hasFix` has to make sure that a `fix` text exists for that id.
 */
function check(
  id: CheckId,
  severity: ExportCheck['severity'],
  detailParams?: Record<string, string>,
  hasFix = false,
): ExportCheck {
  const texts = `export.preflight.checks.${id}` as const
  return {
    id,
    severity,
    titleKey: `${texts}.title`,
    detailKey: `${texts}.detail`,
    ...(detailParams && { detailParams }),
    ...(hasFix && { fixKey: `${texts}.fix` as TextKey }),
  }
}
