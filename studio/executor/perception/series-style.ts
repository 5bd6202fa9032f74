/*
 * Sums up how a video looks, sounds and flows, and draws a few stills of the open one. The summary
 * walks the clips once in order of time, sorts each into a lane, and lets small note functions add
 * to one shared tally of spans, colours, fonts, sounds and caption pages. Only at the end is that
 * tally ranked, merged and turned into seconds. The stills are separate and may come back
 * incomplete, as a style can be read without them.
 */
import type { SoundRole } from '@quobrix/agent-core/records'
import { isAbortError } from '@/base/failures'
import { firstOf, lastOf } from '@/base/known-entries'
import { createLogger } from '@/base/logger'
import { activeTimelineEnd } from '@/document/core/open-timeline'
import type { CaptionItem, TimelineItem, Track } from '@/document/records'
import { textDefaults } from '@/document/values/text-spans'
import type { MediaMetadata } from '@/storage/records'
import { wordsOfCue } from '@/text/captions/pages'
import { resolveCaptionRecipe } from '@/text/captions/recipes'
import { groupWordsIntoPages } from '@/text/captions/word-pages'
import type { ReviewTimeline } from '../records'
import { layerColors } from './layer-colors'
import { type FrameSpan, mergeSpans } from './layer-motion'
import { STYLE_LANES, type StyleLane } from './style-lanes'
import { openSnapshotMedia, openSnapshotRenderer, visualReadSnapshot } from './visual-snapshot'

/** How a video looks, sounds and flows, without what it tells. */
export interface SeriesStyle {
  sound: {
    presenter?: { id?: string; name: string; image?: string }
    voice?: { id?: string; name: string }
    music?: { name: string; mediaId: string }
    language?: { code: string; name: string }
  }
  look: {
    /** The most used first, as the typefaces. */
    colors: string[]
    fonts: string[]
    captionLook?: CaptionLook
  }
  /** Times in seconds. */
  flow: {
    /**
     * The end of the last clip that counted, so hidden or muted ones do not lengthen it.
     */
    seconds: number
    /**
     * The clips are counted one by one, while the seconds and spans are of their merged times.
     */
    lanes: { kind: StyleLane; clips: number; seconds: number; spans: FrameSpan[] }[]
    /** Words that show together. */
    captionWords?: { min: number; median: number; max: number }
  }
}

interface CaptionLook {
  /** Of a look that the studio has; absent for one made by hand. */
  id?: string
  name: string
  fontSizeMultiplier?: number
  xPercent?: number
  yPercent?: number
  casing?: 'source' | 'upper' | 'lower'
}

interface StyledVideo extends Pick<ReviewTimeline, 'items' | 'tracks' | 'fps' | 'compositionById'> {
  mediaById: Readonly<Record<string, MediaMetadata | undefined>>
}

/**
 * The running tally of one summary, in frames; the note functions change it in place.
 */
interface StyleFacts {
  lanes: Map<StyleLane, { clips: number; spans: FrameSpan[] }>
  endFrame: number
  colors: Map<string, number>
  fonts: Map<string, number>
  captionWords: number[]
  captionLook?: CaptionLook
  sound: SeriesStyle['sound']
  /** Of the longest piece of music so far. */
  musicFrames: number
}

const DEFAULT_FPS = 30
const MAX_COLORS = 8
const MAX_FONTS = 6
/**
 * Shares of the length, all below 1, so that rounding down gives a frame before the end.
 */
const STILL_FRACTIONS = [0.04, 0.18, 0.34, 0.5, 0.66, 0.82, 0.95]
const STILL_LONG_EDGE = 960
const STILL_QUALITY = 0.8
/** Sound of its own that lasts longer and says nothing of its role is taken for music. */
const SHORTEST_MUSIC_SECONDS = 20
const AVATAR_PROVIDER = 'Quobrix avatar'

const log = createLogger('SeriesStyle')

/** Reads the style of a video; what is hidden or muted has no part in it. */
export function summarizeStyle(video: StyledVideo): SeriesStyle {
  // A rate of zero or less would make every time in seconds useless, as they are divided by it.
  const fps = video.fps > 0 ? video.fps : DEFAULT_FPS
  const trackById = new Map(video.tracks.map((track) => [track.id, track]))
  const facts: StyleFacts = {
    lanes: new Map(),
    endFrame: 0,
    colors: new Map(),
    fonts: new Map(),
    captionWords: [],
    sound: {},
    musicFrames: 0,
  }
  // The order matters: the first presenter, voice, language and caption look win, and equally used
  // colours and fonts keep the order in which they were met.
  for (const item of video.items.toSorted((a, b) => a.from - b.from)) {
    if (isLeftOut(item, trackById.get(item.trackId))) continue
    const media = item.mediaId ? video.mediaById[item.mediaId] : undefined
    const kind = laneOf(item, media, fps)
    // Adjustments, cameras and the like have no lane and add nothing, not even to the length.
    if (!kind) continue
    noteSpan(facts, kind, item)
    noteLook(facts, item, video.compositionById)
    noteSound(facts, kind, item, media)
    if (item.type === 'subtitle') noteCaptions(facts, item)
  }
  const { sound, captionLook } = facts
  const look = { colors: mostUsed(facts.colors, MAX_COLORS), fonts: mostUsed(facts.fonts, MAX_FONTS) }
  return { sound, look: { ...look, ...(captionLook && { captionLook }) }, flow: flowSummary(facts, fps) }
}

/** Pictures spread over the open video. A failing one never stops the reading of a style. */
export async function seriesStills(projectId: string, signal: AbortSignal): Promise<Blob[]> {
  const length = activeTimelineEnd()
  // A short video gives the same frame more than once. With 5 frames the shares give 0, 0, 1, 2,
  // 3, 4, 4, and five stills are drawn.
  const frames = [...new Set(STILL_FRACTIONS.map((share) => Math.floor(length * share)))]
  const stills: Blob[] = []
  if (length === 0) return stills
  // Grows with what has been opened, so the finally block can call it however far the work came.
  let release = () => {}
  try {
    const snapshot = visualReadSnapshot(frames)
    const media = openSnapshotMedia({ projectId }, snapshot, signal)
    // Set before the renderer is opened, so the media are let go even if that fails.
    release = media.dispose
    const renderer = await openSnapshotRenderer(snapshot, STILL_LONG_EDGE, media)
    // The renderer was opened on these media, so it goes first.
    release = () => {
      renderer.dispose()
      media.dispose()
    }
    for (const frame of frames) {
      media.assertCurrent()
      const picture = await renderer.frame(frame)
      stills.push(await picture.convertToBlob({ type: 'image/jpeg', quality: STILL_QUALITY }))
    }
  } catch (error) {
    // An abort is passed on, as the caller asked for it. Any other failure is logged, and the
    // stills drawn so far are returned.
    signal.throwIfAborted()
    if (isAbortError(error)) throw error
    log.warn('The series stills could not be drawn', String(error))
  } finally {
    release()
  }
  return stills
}

function isLeftOut({ type, hidden }: TimelineItem, track: Track | undefined): boolean {
  // Sound is judged by the mute of its track and everything else by visibility, so a video on a
  // muted track still counts. A missing track leaves nothing out.
  return hidden === true || (type === 'audio' ? track?.muted === true : track?.visible === false)
}

function laneOf(item: TimelineItem, media: MediaMetadata | undefined, fps: number): StyleLane | null {
  switch (item.type) {
    case 'video':
      // Only the provider in the attribution tells a presenter from other footage.
      return media?.attribution?.provider === AVATAR_PROVIDER ? 'presenter' : 'footage'
    case 'image':
      return 'pictures'
    case 'text':
      return item.textRole === 'caption' ? 'captions' : 'titles'
    case 'subtitle':
      return 'captions'
    case 'audio':
      // A stated role wins; the guess is for sounds without one.
      return soundLane(item.soundRole) ?? guessedSoundLane(item, fps)
    case 'adjustment':
    case 'controller':
    case 'camera':
    case 'light':
      return null
    default:
      return 'graphics'
  }
}

function soundLane(role: SoundRole | undefined): StyleLane | undefined {
  if (role === 'music' || role === 'bed') return 'music'
  // An undefined role comes back as undefined, which lets the caller go on to guess. Roles other
  // than voice, music and bed are sounds.
  return role && (role === 'voice' ? 'voice' : 'sounds')
}

/** The sound of a shot is what is said in it. */
function guessedSoundLane({ linkedGroupId, durationInFrames }: TimelineItem, fps: number): StyleLane {
  if (linkedGroupId) return 'voice'
  // At 30 frames a second, 600 frames or more are music and 599 are a sound.
  return durationInFrames >= SHORTEST_MUSIC_SECONDS * fps ? 'music' : 'sounds'
}

function noteSpan(facts: StyleFacts, kind: StyleLane, { from, durationInFrames }: TimelineItem): void {
  const lane = facts.lanes.get(kind) ?? { clips: 0, spans: [] }
  lane.clips++
  lane.spans.push([from, from + durationInFrames])
  facts.lanes.set(kind, lane)
  // Clips are sorted by start, not by end, so a long early one can outlast those after it.
  facts.endFrame = Math.max(facts.endFrame, from + durationInFrames)
}

/** The layers of a compound clip count as the clip's own. */
function noteLook(
  facts: StyleFacts,
  item: TimelineItem,
  compositionById: StyledVideo['compositionById'],
  around: readonly string[] = [],
): void {
  for (const color of layerColors(item)) count(facts.colors, color)

  if (item.type === 'text' || item.type === 'subtitle') {
    const spans = item.textSpans ?? []
    const fonts = [item.fontFamily ?? textDefaults.fontFamily, ...spans.map(({ fontFamily }) => fontFamily)]
    // The set counts a font once for each layer, however many spans use it. Spans without a font
    // of their own are skipped.
    for (const font of new Set(fonts)) if (font) count(facts.fonts, font)
  }
  const { compositionId } = item
  // The ids on the way down stop a composition that contains itself from being read forever. One
  // that is used twice side by side is still counted twice.
  if (item.type !== 'composition' || !compositionId || around.includes(compositionId)) return
  for (const layer of compositionById.get(compositionId)?.items ?? []) {
    if (!layer.hidden) noteLook(facts, layer, compositionById, [...around, compositionId])
  }
}

function noteSound(
  facts: StyleFacts,
  kind: StyleLane,
  item: TimelineItem,
  media: MediaMetadata | undefined,
): void {
  const { sound } = facts
  const author = media?.attribution?.author
  if (kind === 'presenter' && author) sound.presenter ??= { name: author }
  // Sound linked to a shot is in the voice lane too, but the author of its media is not taken as
  // the voice.
  if (kind === 'voice' && author && !item.linkedGroupId) sound.voice ??= { name: author }
  // Only a longer piece replaces the one before, so of two equally long the earlier stays.
  if (kind === 'music' && media && item.durationInFrames > facts.musicFrames) {
    facts.musicFrames = item.durationInFrames
    sound.music = { name: media.attribution?.title ?? media.fileName, mediaId: media.id }
  }
}

function noteCaptions(facts: StyleFacts, { cues, transcript, captionPresentation }: CaptionItem): void {
  const { language } = transcript ?? {}
  if (language) facts.sound.language ??= { code: language, name: languageName(language) }
  const recipe = resolveCaptionRecipe(captionPresentation)
  const shown = cues.filter((cue) => !cue.hidden)
  // With a recipe the words of all shown cues are grouped together, as the look decides how many
  // appear at once. Without one, each cue is a page.
  const pages = recipe
    ? groupWordsIntoPages(shown.flatMap(wordsOfCue), recipe, () => true, language).map(({ words }) => words)
    : shown.map(wordsOfCue)
  // Empty pages are dropped, as a 0 would pull down the smallest and the median.
  facts.captionWords.push(...pages.map(({ length }) => length).filter(Boolean))
  if (!recipe || !captionPresentation) return
  const { recipeSnapshot, fontSizeMultiplier, position, casing } = captionPresentation
  // The look of the first caption clip that has a recipe stands for the video. The id is left out
  // when the recipe has the same id as the snapshot saved with the clip.
  facts.captionLook ??= {
    ...(recipeSnapshot?.id !== recipe.id && { id: recipe.id }),
    name: recipe.label,
    ...(fontSizeMultiplier !== undefined && { fontSizeMultiplier }),
    ...position,
    ...(casing && { casing }),
  }
}

/** In English, which the agent reads. */
function languageName(code: string): string {
  try {
    // A malformed code makes this throw, and the code itself then serves as the name.
    return new Intl.DisplayNames(['en'], { type: 'language' }).of(code) ?? code
  } catch {
    return code
  }
}

function flowSummary({ lanes, endFrame, captionWords }: StyleFacts, fps: number): SeriesStyle['flow'] {
  // To a tenth of a second: 100 frames at 30 a second are 3.3.
  const seconds = (frames: number) => Math.round((frames / fps) * 10) / 10
  const words = captionWords.toSorted((a, b) => a - b)
  return {
    seconds: seconds(endFrame),
    lanes: STYLE_LANES.flatMap((kind) => {
      const lane = lanes.get(kind)
      if (!lane) return []
      const spans = mergeSpans(lane.spans)
      // Added up in frames and rounded once, so the rounding of single spans does not pile up.
      const total = spans.reduce((sum, [start, end]) => sum + end - start, 0)
      const rounded = spans.map(([start, end]): FrameSpan => [seconds(start), seconds(end)])
      return { kind, clips: lane.clips, seconds: seconds(total), spans: rounded }
    }),
    ...(words.length > 0 && {
      captionWords: { min: firstOf(words), median: words[Math.floor(words.length / 2)]!, max: lastOf(words) },
    }),
  }
}

function count(tally: Map<string, number>, entry: string): void {
  tally.set(entry, (tally.get(entry) ?? 0) + 1)
}

function mostUsed(tally: ReadonlyMap<string, number>, limit: number): string[] {
  // The sort is stable, so entries with equal counts keep the order in which they were first
  // counted.
  return [...tally]
    .sort((a, b) => b[1] - a[1])
    .slice(0, limit)
    .map(([entry]) => entry)
}
