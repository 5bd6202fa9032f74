/*
 * Judges how footage and speech were cut, by setting each clip against the words, levels and shots
 * known of its source. Clips are first turned into spans of source seconds, which drops those
 * whose source is unknown, and are split into what is heard and what is seen. Heard clips go
 * through the checks of edges, dead air and clipped sound, and pictures through the check of
 * shots. The edges need facts about the whole timeline, such as its end, its transitions and the
 * pieces of one take, so those are read once beforehand. The findings come as the return value of
 * the generator; what it yields is empty.
 */
import { counted } from '@quobrix/agent-core/wording/counted'
import { quoteOutside } from '@quobrix/agent-core/wording/outside-text'
import { groupBy } from '@/base/group-by'
import { secondsToFrames } from '@/base/seconds-to-frames'
import { areContiguousPieces } from '@/document/core/clip-pieces'
import { itemEnd } from '@/document/core/item-rules'
import { linkedAudioItemOf } from '@/document/core/linked-clips'
import { visibleTracks } from '@/document/core/tracks'
import { buildTransitionWindows } from '@/document/core/transition-rules'
import type { TimelineItem } from '@/document/records'
import type { LevelTrack } from '@/text/speech/quiet-pauses'
import type { ReviewFinding, ReviewTimeline } from '../records'
import { type ClipSourceSpan, type EditReviewContext, sourceSpanOf } from './clip-sources'
import { checkDeadAir } from './dead-air'
import { tellSeconds } from './wording'

type Side = 'start' | 'end'

/** A cut this near to the edge of a word keeps the word. */
const WORD_MARGIN_SECONDS = 0.04
/**
 * Sound at or below this level at a cut is not reported as a click.
 */
const POP_LEVEL_DBFS = -36
/** Around the cut, where a click would be heard. */
const POP_WINDOW_SECONDS = 0.02
/**
 * This many frames of another shot, or more, are no longer called stray.
 */
const FLASH_FRAMES_MAX = 6
/** Shots are logged to the millisecond, so a clip that starts with one seems to start a moment earlier. */
const SHOT_PRECISION_SECONDS = 0.001
const SOFT_SHARE = 0.5
const BLOWN_OUT_SHARE = 0.05
const CLIPPED_SAMPLES_SHARE = 0.0001

/** Timeline clips as their edges are judged. */
interface ClipEdges {
  /** Where the timeline ends. */
  endFrame: number
  fps: number
  /** `start:` or `end:` and the id of a clip that a transition joins there. */
  joined: ReadonlySet<string>
  /** The pieces that each clip was cut into, by its id. */
  piecesOf: ReadonlyMap<string | undefined, readonly TimelineItem[]>
}

/**
 * What an editor would mark in a cut of footage and speech. Sources of which nothing is known are left alone. Pauses
 * between clips.
 */
export function* reviewEdits(context: EditReviewContext): Generator<void, ReviewFinding[]> {
  const { view, kind } = context
  // sourceSpanOf gives undefined for an unknown source, and the empty list makes flatMap drop that
  // clip.
  const audible = soundingItems(view).flatMap((item) => sourceSpanOf(item, context) ?? [])
  const pictures = view.items
    .filter((item) => item.type === 'video')
    .flatMap((item) => sourceSpanOf(item, context) ?? [])
  const edges = readClipEdges(view)
  const findings: ReviewFinding[] = []
  for (const clip of audible) {
    findings.push(...checkClipEdges(clip, edges))
    yield
  }
  // Hands on the pauses of the inner generator and takes its findings. An undefined kind falls to
  // the default there, “other”.
  findings.push(...(yield* checkDeadAir(audible, view.fps, kind)))
  for (const clip of audible) findings.push(...checkClippedSound(clip))
  yield
  for (const clip of pictures) {
    findings.push(...checkPictureSource(clip, view.fps))
    yield
  }
  return findings
}

function readClipEdges({ items, transitions, fps }: ReviewTimeline): ClipEdges {
  // A transition joins the end of its left clip and the start of its right one, so each window
  // gives two keys.
  const windows = buildTransitionWindows(transitions, new Map(items.map((item) => [item.id, item])))
  return {
    endFrame: items.reduce((end, item) => Math.max(end, itemEnd(item)), 0),
    fps,
    joined: new Set(
      windows.flatMap(({ leftClip, rightClip }) => [`end:${leftClip.id}`, `start:${rightClip.id}`]),
    ),
    piecesOf: groupBy(
      items.filter(({ originId }) => originId !== undefined),
      ({ originId }) => originId,
    ),
  }
}

/** Cuts inside words, and cuts that click. */
function checkClipEdges(clip: ClipSourceSpan, edges: ClipEdges): ReviewFinding[] {
  return (['start', 'end'] as const).flatMap((side): ReviewFinding[] => {
    const { item, source, sourceStart, sourceEnd } = clip
    // Comes before the test for words: where the next piece goes on from the same moment, a cut
    // through a word is not heard.
    if (runsOn(item, side, edges)) return []
    // The second of the source that sounds at this edge. In a reversed clip sourceStart is the
    // later of the two, so the edge is still matched rightly.
    const time = side === 'start' ? sourceStart : sourceEnd
    const frame = Math.round(side === 'start' ? item.from : itemEnd(item))
    const place = { category: 'audio', severity: 'fail', frame, itemId: item.id } as const
    // “hello” from 0.90 s to 1.30 s counts as cut between 0.94 s and 1.26 s. A word of 0.08 s or
    // less has no such middle and cannot match.
    const word = source.words.find(
      ({ start, end }) => time > start + WORD_MARGIN_SECONDS && time < end - WORD_MARGIN_SECONDS,
    )
    // Returns before the test for clicks, so one edge gives one finding at most.
    if (word) return [{ ...place, code: 'cut_mid_word', message: tellCutWord(side, word) }]

    const isFaded =
      (side === 'start' ? item.audioFadeIn : item.audioFadeOut) || edges.joined.has(`${side}:${item.id}`)
    // The first and the last frame of the video are left out, as is an edge where the recording
    // itself begins or ends.
    if (isFaded || isEdgeOfSource(clip, time) || frame <= 0 || frame >= edges.endFrame) return []
    const level = source.level && levelAt(source.level, time)
    // Undefined means that the source has no measured level around this moment, and nothing is
    // claimed of it.
    if (level === undefined || level <= POP_LEVEL_DBFS) return []
    const [verb, field] = side === 'start' ? ['starts', 'fadeInSeconds'] : ['stops', 'fadeOutSeconds']
    const message = `the sound ${verb} at ${Math.round(level)} dBFS with no fade: the cut clicks. Give the clip edge a 0.02 s audio fade (${field}), or move the cut into a pause`
    return [{ ...place, code: 'audio_pop', message }]
  })
}

function checkClippedSound({ item, source, sourceStart, sourceEnd }: ClipSourceSpan): ReviewFinding[] {
  // The two ends are put in rising order, since a reversed clip has the later one first. A source
  // without the measure, or one that cannot tell, counts as 0.
  const share = source.clipping?.(Math.min(sourceStart, sourceEnd), Math.max(sourceStart, sourceEnd)) ?? 0
  if (share < CLIPPED_SAMPLES_SHARE) return []
  const message = `this clip's sound clips (${(100 * share).toFixed(2)}% of its samples in flat tops at the recording's limit): use another take's sound, or replace the line`
  return [
    {
      category: 'audio',
      code: 'clipped_audio',
      severity: 'warn',
      message,
      frame: item.from,
      itemId: item.id,
    },
  ]
}

/** Stray frames of another shot, blown-out picture and soft shots. */
function checkPictureSource(clip: ClipSourceSpan, fps: number): ReviewFinding[] {
  const { item, source, sourceStart, sourceEnd, speed } = clip
  const { shots = [] } = source
  // From here on the range rises in source time, whichever way the clip plays; sourceStart and
  // sourceEnd still tell the direction.
  const [from, to] = sourceStart < sourceEnd ? [sourceStart, sourceEnd] : [sourceEnd, sourceStart]
  // A clip that starts at frame 38 of a 30 fps source starts at 1.26667 s, while the shot before
  // it is logged to end at 1.267. Moving the bound in by a millisecond keeps that shot out of the
  // clip.
  const [first, last] = [from + SHOT_PRECISION_SECONDS, to - SHOT_PRECISION_SECONDS]
  const inClip = shots.filter((shot) => shot.start < last && shot.end > first)
  const about = { itemId: item.id, frame: item.from }
  // A source cuts where a shot after the first one starts.
  const findings = shots.slice(1).flatMap(({ start: cut }): ReviewFinding[] => {
    if (cut <= first || cut >= last) return []
    // Source seconds to the nearer edge, turned into frames of the timeline: 0.1 s at speed 2 and
    // 30 fps is 1.5 frames, told as 2.
    const frames = (Math.min(cut - from, to - cut) / speed) * fps
    // The cut lies inside the clip, so at least one frame is named even when the distance rounds
    // to 0.
    const count = Math.max(1, Math.round(frames))
    if (count >= FLASH_FRAMES_MAX) return []
    // Measured against the played edges, so in a reversed clip a cut near the low end of the
    // source is at the clip's end.
    const side: Side = Math.abs(cut - sourceStart) < Math.abs(cut - sourceEnd) ? 'start' : 'end'
    const message = `${counted(count, 'frame')} of another shot at the clip's ${side}: its source cuts at ${cut.toFixed(2)} s; ${side} the clip's source there`
    // At the end the finding points at the first stray frame: a clip that ends at 70 with one of
    // them gives 69.
    const frame = side === 'start' ? item.from : itemEnd(item) - count
    return [{ ...about, category: 'pacing', code: 'flash_frame', severity: 'fail', message, frame }]
  })
  // The first such shot in source order stands for the clip; further ones are not listed.
  const blownOut = inClip.find((shot) => shot.clipped.highlights >= BLOWN_OUT_SHARE)
  if (blownOut) {
    const percent = Math.round(100 * blownOut.clipped.highlights)
    // Source seconds that play before this shot comes on, counted from the low end going forwards
    // and from the high end in reverse.
    const lead = sourceStart < sourceEnd ? blownOut.start - from : to - blownOut.end
    const message = `${percent}% of the source shot at ${blownOut.start.toFixed(2)}–${blownOut.end.toFixed(2)} s is blown out (a channel at its limit, from quobrix understand): use a better-exposed take, or pull the highlights down`
    // A shot already running when the clip starts gives a negative lead, which becomes 0 and
    // points at the clip's first frame.
    const frame = item.from + secondsToFrames(Math.max(0, lead) / speed, fps)
    findings.push({
      ...about,
      category: 'technical',
      code: 'clipped_picture',
      severity: 'warn',
      message,
      frame,
    })
  }
  // Each soft shot counts with the part that the clip plays, so a long soft shot of which little
  // is used weighs little.
  const softSeconds = inClip
    .filter((shot) => shot.soft)
    .reduce((sum, shot) => sum + Math.min(shot.end, to) - Math.max(shot.start, from), 0)
  if (softSeconds > SOFT_SHARE * (to - from)) {
    const message =
      'most of this clip is soft (out of focus, blurred or upscaled, from quobrix understand): use a sharper take of the moment if the footage has one'
    findings.push({ ...about, category: 'technical', code: 'soft_shot', severity: 'warn', message })
  }
  return findings
}

/** Sound clips, and videos that carry their sound themselves. */
function soundingItems({ items, tracks }: ReviewTimeline): TimelineItem[] {
  // Sound on a muted track, or on one that visibleTracks leaves out, is not judged.
  const heard = new Set(
    visibleTracks(tracks)
      .filter((track) => !track.muted)
      .map((track) => track.id),
  )
  return items.filter((item) => {
    if (!heard.has(item.trackId) || item.hidden) return false
    if (item.type === 'audio') return true
    // Where a video has a linked audio item, that item is judged in its place; taking both would
    // report the same cut twice.
    return item.type === 'video' && !item.embeddedAudioMuted && !linkedAudioItemOf(items, item)
  })
}

/** A recording that plays from its own beginning, or to its end, is not cut there. */
function isEdgeOfSource({ item }: ClipSourceSpan, time: number): boolean {
  const { sourceDuration, sourceFps } = item
  // The duration is in source frames: 30 at 30 fps is 1 s. If either value is missing the end is
  // put at infinity, so no time can pass for the end of the recording.
  const end = sourceDuration && sourceFps ? sourceDuration / sourceFps : Number.POSITIVE_INFINITY
  return time <= POP_WINDOW_SECONDS || time >= end - POP_WINDOW_SECONDS
}

/** Cut without a jump: nothing of the source is missing. */
function runsOn(item: TimelineItem, side: Side, { piecesOf, fps }: ClipEdges): boolean {
  // Clips without an originId are left out of the map, so they find no pieces here. Grouped
  // together under undefined, they would pass for pieces of one take.
  const pieces = piecesOf.get(item.originId) ?? []
  // The order of the arguments is that of playing: the other piece comes before a start and after
  // an end.
  return pieces.some((other) =>
    side === 'start' ? areContiguousPieces(other, item, fps) : areContiguousPieces(item, other, fps),
  )
}

/** The loudest hop around a moment; nothing outside what was measured. */
function levelAt({ hopSeconds, db }: LevelTrack, seconds: number): number | undefined {
  // A negative index would make subarray count from the end of the track, hence the 0. At 1.0 s
  // with hops of 0.01 s, the window takes in the hops between 0.98 s and 1.02 s.
  const first = Math.max(0, Math.floor((seconds - POP_WINDOW_SECONDS) / hopSeconds))
  const around = db.subarray(first, Math.ceil((seconds + POP_WINDOW_SECONDS) / hopSeconds))
  // Past the end of the track the window is empty, and Math.max would give -Infinity.
  return around.length > 0 ? Math.max(...around) : undefined
}

function tellCutWord(side: Side, word: { text: string; start: number; end: number }): string {
  const [start, end] = [tellSeconds(word.start), tellSeconds(word.end)]
  // At a start, going back to the beginning of the word keeps it and going on to its end drops it;
  // at an end it is the other way round.
  const [verb, point, keep, drop] =
    side === 'start' ? ['starts', 'in', start, end] : ['ends', 'out', end, start]
  return `the clip ${verb} inside ${quoteOutside(word.text.trim())} (source ${start}–${end}): the word is clipped. Move the ${point} point to source ${keep} to keep the word or ${drop} to drop it, or cut in the pause next to it`
}
