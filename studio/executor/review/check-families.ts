/*
 * Sorts the checks of a video into named families that share one signature, so that a caller can
 * run them from one table. A family takes the timeline, the inputs and tools in VideoChecks and an
 * abort signal, and gives findings plus, where something could not be measured, a note of what was
 * skipped and why. In the motion, captions and sound families a failed measurement costs a part of
 * the answer, while an abort is thrown on. Families that look inside compositions reach them
 * through playedTimelines.
 */
import { runInSlices } from '@quobrix/agent-core/event-loop'
import type { SafeArea, VideoKind } from '@quobrix/agent-core/records'
import { reasonOf } from '@/base/text-error'
import type { Marker, TimelineItem } from '@/document/records'
import { watchFilm } from '../media/shot-worker'
import type { RenderFrame, RenderFrames } from '../perception/backdrops'
import { compositionInstances } from '../perception/composition-instances'
import { viewOfComposition } from '../perception/drawn-layers'
import type { ReviewFinding, ReviewTimeline, SkippedChecks, Waiver } from '../records'
import { checkCaptionContrast, checkCaptionPlaces, placedCaptions } from './captions/caption-look'
import { checkCaptionSync } from './captions/caption-sync'
import {
  checkBrandColours,
  checkFixedData,
  checkGenericLabels,
  checkMediaResolution,
  mediaDraws,
} from './design-checks'
import { reviewEdits } from './edit-review'
import { layoutFrameAt } from './frame-layers'
import { pictureEnd } from './frame-sampling'
import type { WatchFilm } from './frames/long-film'
import { reviewRenderedFrames } from './frames/rendered-review'
import { graphicFindings, type LoadGraphic } from './graphic-findings'
import { findLayoutProblems } from './layout-findings'
import type { HeardMix } from './measure-mix'
import { nestedMotionFindings } from './motion/video-motion'
import type { ReviewSources } from './review-sources'
import { checkCutsOnBeat, checkEndCard, checkLightingJumps, checkSound } from './timeline-checks'
import { findTransitionTextCollisions } from './transition-text'
import { firstLines, tellTime } from './wording'

/**
 * Optional members change what is reported: without reviewMix the mix is listed as skipped,
 * without checkDrawable the frames are tried at once, and without a length in the brief no length
 * is compared.
 */
export interface VideoChecks {
  brief: { durationSeconds?: number; kind?: VideoKind; colors?: string[] }
  safeArea?: SafeArea
  waivers?: readonly Waiver[]
  markers?: readonly Marker[]
  /** What was measured of a delivered file, and why its pictures were not held against the project. */
  fileFindings?: readonly ReviewFinding[]
  uncompared?: string
  /** Measures the sound of the file, else of the timeline. */
  reviewMix?(): Promise<HeardMix>
  /** Refuses a film whose frames can't be drawn, before they are chosen. */
  checkDrawable?(): void
  renderFrame: RenderFrame
  renderFrames: RenderFrames
  loadGraphic: LoadGraphic
  /** What is known of the media that the clips play. */
  readSources(): Promise<ReviewSources>
}

interface FamilyResult {
  findings: readonly ReviewFinding[]
  skipped?: SkippedChecks
}

type CheckFamily = (
  view: ReviewTimeline,
  checks: VideoChecks,
  signal: AbortSignal,
) => FamilyResult | Promise<FamilyResult>

/** A video may miss the length of its brief by as much, seconds or a share of it. */
const LENGTH_TOLERANCE_SECONDS = 0.5
/**
 * The larger of the two holds: a brief of 6 s may be missed by 0.5 s, one of 30 s by 1.5 s; they
 * meet at 10 s.
 */
const LENGTH_TOLERANCE_SHARE = 0.05

/**
 * Bounds how many times or stretches the reason for a skipped check spells out.
 */
const UNSEEN_PLACES_MAX = 8

/** In the order in which a report names them. */
export const CHECK_FAMILIES: Readonly<Record<string, CheckFamily>> = {
  layout: checkLayout,
  motion: checkMotion,
  pacing: checkPacing,
  editing: checkEditing,
  captions: checkCaptions,
  sound: checkSounds,
  brand: checkBrand,
  technical: checkDelivery,
  'code layers': checkGraphics,
  editability: checkEditability,
}

async function checkLayout(
  view: ReviewTimeline,
  { safeArea, renderFrame }: VideoChecks,
): Promise<FamilyResult> {
  const { findings, isMeasured, unseen } = await findLayoutProblems(view, safeArea, renderFrame)
  const collisions = await runInSlices(
    findTransitionTextCollisions(view, (frame, held) => layoutFrameAt(held, frame).layers),
  )
  // Worded in any case, but handed on only under the condition below. Where nothing could be
  // measured the second wording holds, whatever unseen contains.
  const reason = isMeasured
    ? `too many texts to look at each; those at ${tellPlaces(unseen.map((frame) => tellTime(frame, view.fps)))} were not`
    : 'no frame could be rendered, so contrast and covered layers are told from the timeline alone'
  return {
    findings: [...findings, ...collisions],
    ...((!isMeasured || unseen.length > 0) && { skipped: { category: 'rendered layout', reason } }),
  }
}

/** Stillness and emptiness are seen in the frames; where these can't be drawn, the keys tell of them. */
async function checkMotion(
  view: ReviewTimeline,
  { brief: { kind }, checkDrawable, renderFrames }: VideoChecks,
  signal: AbortSignal,
): Promise<FamilyResult> {
  try {
    // Has to come first: its error leads to the fallback before a frame is chosen or a film
    // watched.
    checkDrawable?.()
    const watch: WatchFilm = (mediaId, range) => watchFilm(mediaId, range, signal)
    const { findings, unseen } = await reviewRenderedFrames(view, kind, renderFrames, watch)
    const places = unseen.map(([from, to]) => `${tellTime(from, view.fps)}–${tellTime(to, view.fps)}`)
    const reason = `too much moves to look at every frame of ${tellPlaces(places)}`
    return {
      findings: [...(await nestedMotionFindings(view, { kind })), ...findings],
      ...(unseen.length > 0 && { skipped: { category: 'flashes', reason } }),
    }
  } catch (error) {
    // An abort can surface as an error from the calls above; without this line it would pass for a
    // film that can't be drawn, and the fallback would start work that is no longer wanted.
    signal.throwIfAborted()
    // wholeVideo is set here alone, where no rendered frames tell of the stillness. Whatever the
    // attempt above had found is lost with its error.
    const findings = await nestedMotionFindings(view, { kind, wholeVideo: true })
    return { findings, skipped: { category: 'rendered frames', reason: reasonOf(error).message } }
  }
}

/**
 * End card and beat are judged on the main timeline; jumps of light are also sought within the
 * compositions it plays.
 */
function checkPacing(view: ReviewTimeline, { brief: { kind }, markers = [] }: VideoChecks): FamilyResult {
  return {
    findings: [
      ...checkEndCard(view, kind),
      ...checkCutsOnBeat(view, markers),
      ...playedTimelines(view).flatMap(checkLightingJumps),
    ],
  }
}

/** The cut of footage and speech, and the captions of it. */
async function checkEditing(
  view: ReviewTimeline,
  { brief: { kind }, readSources }: VideoChecks,
): Promise<FamilyResult> {
  const { sourceOf, unheard } = await readSources()
  // One context serves both checks, so the captions are held against the same sources as the cuts.
  const context = { view, sourceOf, ...(kind && { kind }) }
  return {
    findings: [
      ...(await runInSlices(reviewEdits(context))),
      ...(await runInSlices(checkCaptionSync(context))),
    ],
    ...(unheard && { skipped: { category: 'source sound', reason: unheard } }),
  }
}

async function checkCaptions(
  view: ReviewTimeline,
  { renderFrame }: VideoChecks,
  signal: AbortSignal,
): Promise<FamilyResult> {
  // Laid out once for both checks. The places are judged outside the try, so they are reported
  // even if no frame can be rendered for the contrast.
  const captions = await runInSlices(placedCaptions(view))
  const findings = checkCaptionPlaces(captions, view)
  try {
    return { findings: [...findings, ...(await checkCaptionContrast(captions, view, renderFrame))] }
  } catch (error) {
    signal.throwIfAborted()
    return { findings, skipped: { category: 'caption contrast', reason: reasonOf(error).message } }
  }
}

async function checkSounds(
  view: ReviewTimeline,
  { brief, reviewMix }: VideoChecks,
  signal: AbortSignal,
): Promise<FamilyResult> {
  const findings = checkSound(view, brief.kind)
  try {
    // There are two ways to have no mix: without reviewMix the call gives undefined and the last
    // return of the try applies, while a failed measurement goes to the catch. The findings of the
    // timeline are kept in both.
    const mixed = await reviewMix?.()
    if (mixed) {
      const { unheard } = mixed
      return {
        findings: [...findings, ...mixed.findings],
        ...(unheard && { skipped: { category: 'clicks and hits', reason: unheard } }),
      }
    }
    return { findings, skipped: { category: 'mix', reason: 'the mix was not measured in this run' } }
  } catch (error) {
    signal.throwIfAborted()
    return { findings, skipped: { category: 'mix', reason: reasonOf(error).message } }
  }
}

function checkBrand(view: ReviewTimeline, { brief: { colors = [] } }: VideoChecks): FamilyResult {
  return { findings: checkBrandColours(shownLayers(view), colors) }
}

async function checkGraphics(view: ReviewTimeline, { loadGraphic }: VideoChecks): Promise<FamilyResult> {
  return { findings: await graphicFindings(shownLayers(view), loadGraphic) }
}

function checkEditability(view: ReviewTimeline): FamilyResult {
  const layers = shownLayers(view)
  return { findings: [...checkGenericLabels(layers), ...checkFixedData(layers)] }
}

/** The length against the brief, and what was found in the delivered file. */
function checkDelivery(view: ReviewTimeline, checks: VideoChecks): FamilyResult {
  const { brief, uncompared } = checks
  const skipped = uncompared ? { category: 'file pictures', reason: uncompared } : undefined
  const fileFindings = [
    ...playedTimelines(view).flatMap(mediaDraws).flatMap(checkMediaResolution),
    ...(checks.fileFindings ?? []),
  ]
  const about = { category: 'technical', severity: 'fail' } as const
  const seconds = pictureEnd(view) / view.fps
  // An empty timeline returns here, so it is not also told to extend itself to the length of the
  // brief. What was found in the media and the delivered file is still added.
  if (seconds === 0) {
    const message = 'the timeline shows nothing: add the picture before you verify the video'
    return { findings: [{ ...about, code: 'empty_timeline', message }, ...fileFindings], skipped }
  }
  const { durationSeconds: wanted } = brief
  const tolerance = Math.max(LENGTH_TOLERANCE_SECONDS, LENGTH_TOLERANCE_SHARE * (wanted ?? 0))
  // For a brief of 30 s the tolerance is 1.5 s: 31.2 s passes, 33 s is told to tighten by 3.0 s.
  // The fallback to 0 above merely lets the tolerance be worked out when the brief names no
  // length.
  if (wanted === undefined || Math.abs(seconds - wanted) <= tolerance)
    return { findings: fileFindings, skipped }
  const message = `the video runs ${seconds.toFixed(1)} s, the brief asks for ${wanted} s: ${seconds > wanted ? 'tighten' : 'extend'} it by ${Math.abs(seconds - wanted).toFixed(1)} s`
  return { findings: [{ ...about, code: 'length', message }, ...fileFindings], skipped }
}

/** The timeline, then each composition that it plays. */
function playedTimelines(view: ReviewTimeline): ReviewTimeline[] {
  // A composition may be played more than once; the Set below keeps it once, so its problems are
  // not repeated for each use.
  const played = compositionInstances(view.items, view.compositionById).map(({ composition }) => composition)
  return [view, ...[...new Set(played)].map((composition) => viewOfComposition({}, composition, view))]
}

/**
 * Takes in the layers inside compositions, so the brand, code layer and editability checks look
 * there too.
 */
function shownLayers(view: ReviewTimeline): TimelineItem[] {
  return playedTimelines(view).flatMap(({ items }) => items.filter((item) => !item.hidden))
}

function tellPlaces(places: readonly string[]): string {
  return firstLines(places, UNSEEN_PLACES_MAX).join(', ')
}
