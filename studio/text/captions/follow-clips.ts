/*
 * Brings transcript captions and the looks that draw them back in line with their speech clips
 * after an edit, given the state before it and the ids it touched. Captions are bound to clips
 * first, new clips get copies, and spans and cues are then derived again where something they hang
 * on has changed. All of that is only planned in maps; applyPlan then writes it to the stores.
 * Looks are timed last, because their spans depend on finished cues, which name the look that
 * draws them. The present state is read from the stores, so the edit must have landed there before
 * the sync runs.
 */
import { isSameData } from '@quobrix/agent-core/plain-data'
import { newId } from '@/base/ids'
import { lookUp } from '@/base/known-entries'
import { captionTimingFields } from '@/document/core/caption-timing'
import { patchItem } from '@/document/core/item-patch'
import { itemEnd } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { shiftItemKeyframes } from '@/document/core/keyframe-lanes'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { patchRecord } from '@/document/core/patch-record'
import { clipSourceSeconds, timelineFrameOfSource } from '@/document/core/source-window'
import { useTimelineStore } from '@/document/core/timeline-store'
import type {
  CaptionCue,
  CaptionWord,
  EditorSnapshot,
  ItemChanges,
  TimelineItem,
  Track,
} from '@/document/records'
import { shiftCueTimes } from '@/document/values/cue-times'
import { followsItsClip } from '@/editing/clips/cuts'
import { idsOf } from '@/editing/clips/item-ids'
import { handBondsToHeirs } from '@/editing/clips/layer-bonds'
import { isSpeechClip, isTranscriptCaption, type TranscriptCaption } from './caption-items'
import { type CaptionLook, drawnSpan, isCaptionLook } from './caption-looks'
import { captionTrackFor } from './caption-tracks'
import { keyedPositionOfSource } from './keyed-clip-times'
import { PlacedItems } from './placed-items'

/** A caption made for a new clip from that of the clip it came from. */
interface CaptionCopy {
  caption: TranscriptCaption
  /**
   * The stored caption if the edit left it there, otherwise the one from before. Its id finds the
   * looks and keyframes to copy.
   */
  source: TranscriptCaption
  /** Frames from the start of the source's clip to where this one begins in it. */
  offset: number
}

/** By caption, the look that draws each of its lines. */
type LookClaims = ReadonlyMap<string, ReadonlyMap<string, string>>

/** Captions take span and lines from their clips, and the looks of captions cover the lines that they draw. */
export function syncCaptionsWithClips(before: EditorSnapshot, changes: ItemChanges): void {
  const { items, itemById, tracks } = ItemsStore.getState()
  // The earlier items count too: when an edit deletes the last caption, none is left now, yet its
  // clip must still be marked in keepWithoutCaptions.
  if (!items.some(followsItsClip) && !before.items.some(followsItsClip)) return
  const { captionOf, dropped } = bindCaptions(items, itemById, before)
  const copies = copyCaptionsForNewClips(before, changes, captionOf)
  const looks = items.filter(isCaptionLook)
  const lookCopies = copyLooksForCopiedCaptions(looks, copies)
  const claims = claimCues([...looks, ...lookCopies])

  const isStale = staleSince(before, changes, looks)
  const derived = new Map<string, TranscriptCaption>()
  for (const [clipId, caption] of captionOf) {
    const clip = lookUp(itemById, clipId)
    const next = isStale(caption, clip) ? deriveCaption(caption, clip, claims) : caption
    // Compared by identity with the stored item, so a caption that bindCaptions gave to another
    // clip is written even when its timing stays the same.
    if (next !== itemById.get(caption.id)) derived.set(caption.id, next)
  }
  // Copies are derived whatever the edit touched, since they still carry the cues of the caption
  // they were made from.
  for (const { caption } of copies) {
    derived.set(caption.id, deriveCaption(caption, lookUp(itemById, caption.source.clipId), claims))
  }

  // Starts from the stored captions and lays the derived ones over them, so that later steps see
  // unchanged captions as well as new states.
  const captionById = new Map(Array.from(captionOf.values(), ({ id }) => [id, lookUp(itemById, id)]))
  for (const [id, caption] of derived) captionById.set(id, caption)
  // Neighbours can only change when a caption was derived or something was removed. Otherwise the
  // list stays empty and no line is joined again.
  const isOtherOrder = derived.size > 0 || changes.removed.length > 0
  const present = isOtherOrder ? [...captionById.values()].filter(isTranscriptCaption) : []
  for (const caption of joinDividedLines(present)) {
    derived.set(caption.id, caption)
    captionById.set(caption.id, caption)
  }
  // Needs the cues after both derivation and joining, because a look spans the cues whose drawnBy
  // holds its id.
  const retimed = retimeCaptionLooks([...looks, ...lookCopies], captionById)
  applyPlan({
    items,
    tracks,
    changed: [...derived.values(), ...retimed.changed],
    removedIds: [...idsOf(dropped), ...retimed.removedIds],
    copies,
  })
  // A dropped caption has an heir only if another caption was kept for the same clip; those whose
  // clip is gone hand nothing on.
  const heirs = dropped.flatMap(({ id, source }) => {
    const kept = captionOf.get(source.clipId)
    return kept ? [[id, kept.id] as const] : []
  })
  if (heirs.length > 0) handBondsToHeirs(dropped, new Map(heirs))
  keepWithoutCaptions(before, changes, captionOf)
}

/** One caption a clip; the older one wins. What was pasted beside its clip goes to the copy of the clip. */
function bindCaptions(
  items: readonly TimelineItem[],
  itemById: { get(id: string): TimelineItem | undefined },
  before: EditorSnapshot,
): { captionOf: Map<string, TranscriptCaption>; dropped: TranscriptCaption[] } {
  const earlier = new Set(before.items.filter(isTranscriptCaption).map(({ id }) => id))
  const captions = items.filter(isTranscriptCaption)
  const captionOf = new Map<string, TranscriptCaption>()
  // Takes the clip for this caption and tells whether that worked. It fails if the clip already
  // has a caption or is no speech clip.
  const claim = (caption: TranscriptCaption) => {
    const { clipId } = caption.source
    if (captionOf.has(clipId) || !isSpeechClip(itemById.get(clipId))) return false
    captionOf.set(clipId, caption)
    return true
  }
  const isEarlier = ({ id }: TimelineItem) => earlier.has(id)
  // These filters claim clips as they run, so their order matters: captions from before the edit
  // choose first, and new ones get only what is left.
  const lost = captions.filter(isEarlier).filter((caption) => !claim(caption))
  const homeless = captions.filter((caption) => !isEarlier(caption)).filter((caption) => !claim(caption))
  if (homeless.length === 0) return { captionOf, dropped: lost }

  const earlierItems = new Set(before.items.map(({ id }) => id))
  for (const caption of homeless) {
    const { source, from } = caption
    // A new caption that found no clip of its own looks for a speech clip that is also new, starts
    // on the same frame, plays the same media and has no caption yet.
    const clip = items.find(
      (item) =>
        isSpeechClip(item) &&
        item.mediaId === source.mediaId &&
        item.from === from &&
        !earlierItems.has(item.id) &&
        !captionOf.has(item.id),
    )
    if (clip) captionOf.set(clip.id, { ...caption, source: { ...source, clipId: clip.id } })
    else lost.push(caption)
  }
  return { captionOf, dropped: lost }
}

/** New pieces and duplicates of captioned clips get captions of their own, with the same lines behind them. */
function copyCaptionsForNewClips(
  before: EditorSnapshot,
  { added }: ItemChanges,
  captionOf: ReadonlyMap<string, TranscriptCaption>,
): CaptionCopy[] {
  const { itemById } = ItemsStore.getState()
  const { fps } = useTimelineStore.getState()
  // Ids that are no longer in the store fall out here. A missing captionAutoAttach counts as
  // consent; only an explicit false keeps a clip without captions.
  const clips = added
    .flatMap((id) => itemById.get(id) ?? [])
    .filter((item) => isSpeechClip(item) && !captionOf.has(item.id) && item.captionAutoAttach !== false)
  if (clips.length === 0) return []

  const earlier = new Map(before.items.map((item) => [item.id, item]))
  // Pairs the clip as it was before the edit with the caption as it is now. The old clip is needed
  // because a cut shortens it, and the new piece then lies outside its present span.
  const sources = before.items.filter(isTranscriptCaption).flatMap((caption) => {
    const clip = earlier.get(caption.source.clipId)
    const current = itemById.get(caption.id)
    return clip ? [{ clip, caption: isTranscriptCaption(current) ? current : caption }] : []
  })
  return clips.flatMap((clip): CaptionCopy[] => {
    // Pieces are looked for first; equal source fields decide only when no captioned clip shares
    // the origin.
    const source =
      sources.find((entry) => isPieceOf(clip, entry.clip)) ??
      sources.find((entry) => isDuplicateOf(clip, entry.clip))
    if (!source) return []
    const { start, end } = clipSourceSeconds(clip, fps)
    // A reversed clip shows the end of its source first, so that end marks its first frame. For a
    // clip from frame 100 at 30 fps and normal speed, a piece that starts two seconds into it
    // gives frame 160 and an offset of 60.
    const firstFrame = timelineFrameOfSource(source.clip, clip.isReversed ? end : start, fps)
    const caption: TranscriptCaption = {
      ...source.caption,
      id: newId(),
      from: clip.from,
      durationInFrames: clip.durationInFrames,
      source: { ...source.caption.source, clipId: clip.id },
    }
    return [{ caption, source: source.caption, offset: firstFrame - source.clip.from }]
  })
}

/**
 * Pieces of pieces share one origin: if b was cut from a, a piece of b must name a, not b.
 */
function isPieceOf(clip: TimelineItem, earlier: TimelineItem): boolean {
  return (
    clip.type === earlier.type &&
    clip.mediaId === earlier.mediaId &&
    clip.originId === (earlier.originId ?? earlier.id)
  )
}

/**
 * Strict equality also tells a missing field from a set one, so an undefined isReversed does not
 * match false.
 */
function isDuplicateOf(clip: TimelineItem, earlier: TimelineItem): boolean {
  const fields = ['type', 'mediaId', 'sourceStart', 'sourceEnd', 'speed', 'isReversed'] as const
  return fields.every((field) => clip[field] === earlier[field])
}

function copyLooksForCopiedCaptions(
  looks: readonly CaptionLook[],
  copies: readonly CaptionCopy[],
): CaptionLook[] {
  // The copied look keeps its cueIds, as the copied caption has the same cue ids. Only the caption
  // it points to changes, both in captionLook and in the words input of the scene.
  return copies.flatMap(({ caption, source }) =>
    looks
      .filter(({ captionLook }) => captionLook.captionId === source.id)
      .map((look) => ({
        ...look,
        id: newId(),
        captionLook: { ...look.captionLook, captionId: caption.id },
        sceneInputs: { ...look.sceneInputs, words: { itemId: caption.id } },
      })),
  )
}

/** The first look that names a line draws it. */
function claimCues(looks: readonly CaptionLook[]): LookClaims {
  // Kept apart by caption, since a caption and its copy share cue ids. If look A names cues 1 and
  // 2 and look B names 2 and 3, A draws 1 and 2, and B draws only 3.
  const claims = new Map<string, Map<string, string>>()
  for (const { id, captionLook } of looks) {
    const drawer = claims.get(captionLook.captionId) ?? new Map<string, string>()
    claims.set(captionLook.captionId, drawer)
    for (const cueId of captionLook.cueIds) if (!drawer.has(cueId)) drawer.set(cueId, id)
  }
  return claims
}

/** Whether an edit touched what the lines of a caption hang on. */
function staleSince(
  before: EditorSnapshot,
  { changed, added }: ItemChanges,
  looks: readonly CaptionLook[],
): (caption: TimelineItem, clip: TimelineItem) => boolean {
  const touched = new Set([...changed, ...added])
  const earlierLooks = before.items.filter(isCaptionLook)
  // Equal counts alone would miss one look removed and another added, but the added one is among
  // the touched ids.
  const isSameLooks = looks.length === earlierLooks.length && looks.every((look) => !touched.has(look.id))
  const { keyframes, getKeyframesForItem } = KeyframesStore.getState()
  const { fps } = useTimelineStore.getState()
  // Null means that the keyframe list is the same object as before, so no clip needs its entry
  // compared.
  const earlierKeys =
    keyframes === before.keyframes ? null : new Map(before.keyframes.map((entry) => [entry.itemId, entry]))
  return (caption, clip) =>
    fps !== before.fps ||
    !isSameLooks ||
    touched.has(caption.id) ||
    touched.has(clip.id) ||
    (earlierKeys !== null && earlierKeys.get(clip.id) !== getKeyframesForItem(clip.id))
}

function deriveCaption(
  caption: TranscriptCaption,
  clip: TimelineItem,
  claims: LookClaims,
): TranscriptCaption {
  const { fps } = useTimelineStore.getState()
  const keyframes = KeyframesStore.getState().getKeyframesForItem(clip.id)
  const { cues, ...span } = captionTimingFields(caption, clip, fps, keyedPositionOfSource(keyframes))
  const drawer = claims.get(caption.id)
  // Taken from the caption before it is derived, as only its first and last cue can be parts of a
  // divided line and carry words in beside.
  const atEnds = [caption.cues[0], caption.cues.at(-1)]
  const drawn = cues.map((cue, at) => {
    // Renewed with the lines of the neighbours; until then it keeps unchanged captions the same.
    const known = at === 0 || at === cues.length - 1 ? atEnds.find((end) => end?.id === cue.id) : undefined
    return patchRecord<CaptionCue>(cue, { drawnBy: drawer?.get(cue.id), beside: known?.beside })
  })
  // Keeps the old array when the content is equal, so that a new array alone does not make the
  // caption count as changed.
  const isSame = isSameData(drawn, caption.cues)
  return patchRecord(caption, { ...span, cues: isSame ? caption.cues : drawn })
}

interface LinePiece {
  caption: TranscriptCaption
  cue: CaptionCue
}

/** The captions that change so that a line which a cut divided is still read as one. */
function joinDividedLines(captions: readonly TranscriptCaption[]): TranscriptCaption[] {
  const { fps } = useTimelineStore.getState()
  // Keyed by the cue object and not its id, because the pieces of one divided line share that id.
  const besideOf = new Map<CaptionCue, CaptionWord[]>()
  for (const pieces of dividedLines(captions)) {
    for (const { caption, cue } of pieces) {
      const others = pieces.filter((piece) => piece.cue !== cue)
      const words = others.flatMap((other) => {
        // Word times count from the start of their own caption. With captions from frames 100 and
        // 160 at 30 fps, the second's words move by +2 seconds for the first, and the first's by
        // -2 for the second.
        const later = (other.caption.from - caption.from) / fps
        return shiftCueTimes(other.cue, later).words ?? []
      })
      // Reuses the old list when it says the same, because the check below compares lists by
      // identity.
      besideOf.set(cue, isSameData(words, cue.beside) ? cue.beside! : words)
    }
  }
  return captions.flatMap((caption) => {
    // The set holds one entry when a caption has a single cue, and undefined when it has none;
    // such an empty caption counts as current.
    const ends = new Set([caption.cues[0], caption.cues.at(-1)])
    const isCurrent = [...ends].every((cue) => !cue || cue.beside === besideOf.get(cue))
    if (isCurrent) return []
    // An end cue without an entry loses its beside, which clears the words of a neighbour that has
    // moved away or gone.
    const renew = (cue: CaptionCue) =>
      ends.has(cue) ? patchRecord<CaptionCue>(cue, { beside: besideOf.get(cue) }) : cue
    return [{ ...caption, cues: caption.cues.map(renew) }]
  })
}

/** The lines of which clips that follow each other say one piece each. */
function dividedLines(captions: readonly TranscriptCaption[]): LinePiece[][] {
  const lines: LinePiece[][] = []
  // Lines that may still go on, keyed by the frame where their caption ends and their cue id. A
  // caption that starts on that very frame with that cue takes the line up.
  const openLines = new Map<string, LinePiece[]>()
  for (const caption of captions.toSorted((a, b) => a.from - b.from)) {
    const [first, last] = [caption.cues[0], caption.cues.at(-1)]
    if (!first || !last) continue
    const open = openLines.get(`${caption.from} ${first.id}`)
    const goesOn = open?.every(({ cue }) => !sharesWords(cue, first)) ?? false
    if (open && goesOn) {
      // A line is reported once its second piece turns up. Later pieces are pushed into the same
      // array, so they need no second report.
      if (open.length === 1) lines.push(open)
      open.push({ caption, cue: first })
    }
    // A caption that consists of one cue can be the middle of a line: with spans 100-160, 160-190
    // and 190-260, all three join. Otherwise its last cue opens a line of its own.
    const line = open && goesOn && first === last ? open : [{ caption, cue: last }]
    openLines.set(`${itemEnd(caption)} ${last.id}`, line)
  }
  return lines
}

/**
 * A later cue without word data counts as sharing, so it is not joined: nothing shows that it says
 * another part.
 */
function sharesWords(one: CaptionCue, other: CaptionCue): boolean {
  const ids = new Set(one.words?.map(({ id }) => id))
  return other.words?.some(({ id }) => ids.has(id)) ?? true
}

/** A look without a line to draw goes. */
function retimeCaptionLooks(
  looks: readonly CaptionLook[],
  captionById: ReadonlyMap<string, TimelineItem>,
): { changed: CaptionLook[]; removedIds: string[] } {
  const { fps } = useTimelineStore.getState()
  const changed: CaptionLook[] = []
  const removedIds: string[] = []
  for (const look of looks) {
    const caption = captionById.get(look.captionLook.captionId)
    const span =
      caption?.type === 'subtitle' ? drawnSpan(caption, ({ drawnBy }) => drawnBy === look.id, fps) : null
    if (!span) {
      removedIds.push(look.id)
      continue
    }
    const next = patchRecord(look, span)
    // A copied look is not stored yet, so it must be listed even when its span already fits.
    if (next !== look || !ItemsStore.getState().itemById.has(look.id)) changed.push(next)
  }
  return { changed, removedIds }
}

/** Puts new and moved items on tracks with room, then writes everything in a few steps. */
function applyPlan({
  items,
  tracks,
  changed,
  removedIds,
  copies,
}: {
  items: readonly TimelineItem[]
  tracks: Track[]
  changed: readonly TimelineItem[]
  removedIds: readonly string[]
  copies: readonly CaptionCopy[]
}): void {
  if (changed.length === 0 && removedIds.length === 0) return
  const { itemById, setTracks, _addItems, _removeItems, _updateItems } = ItemsStore.getState()
  const gone = new Set(removedIds)
  const placed = new Map(items.filter(({ id }) => !gone.has(id)).map((item) => [item.id, item]))
  // Stored items get their new spans before any track is chosen, so room is judged by where they
  // will lie. New items are not in the way until their own turn.
  for (const item of changed) if (itemById.has(item.id)) placed.set(item.id, item)
  const onTracks = new PlacedItems([...placed.values()])
  let allTracks: readonly Track[] = tracks
  for (const item of changed) {
    const stored = itemById.get(item.id)
    // An item whose span did not change keeps its track, even if its cues did.
    if (stored?.from === item.from && stored.durationInFrames === item.durationInFrames) continue
    const choice = captionTrackFor(item, onTracks, allTracks)
    allTracks = choice.tracks
    const next = patchItem(item, { trackId: choice.track.id })
    placed.set(item.id, next)
    if (next !== item) onTracks.remove(item)
    else if (!stored) onTracks.add(item)
  }

  // Tracks go in before the items, which may already name a track that was made just now.
  if (allTracks !== tracks) setTracks([...allTracks])
  const written = changed.map(({ id }) => lookUp(placed, id))
  _addItems(written.filter(({ id }) => !itemById.has(id)))
  _updateItems(written.filter(({ id }) => itemById.has(id)).map((item) => [item.id, item]))
  // Runs before the removal below, since the source of a copy may be a caption that goes, and its
  // keyframes would be lost.
  copyKeyframes(copies)
  // Drops the ids of copied looks that found no line to draw and so never reached the store.
  const removed = removedIds.filter((id) => itemById.has(id))
  KeyframesStore.getState()._removeKeyframesForItems(removed)
  _removeItems(removed)
}

function copyKeyframes(copies: readonly CaptionCopy[]): void {
  const { keyframes, getKeyframesForItem, setKeyframes } = KeyframesStore.getState()
  const added = copies.flatMap(({ caption, source, offset }) => {
    const container = getKeyframesForItem(source.id)
    return container ? [shiftItemKeyframes(container, caption.id, offset)] : []
  })
  // Writes only when there is something to add, so the list otherwise stays the same object.
  if (added.length > 0) setKeyframes([...keyframes, ...added])
}

/** A clip whose captions a person took away gets none by itself again. */
function keepWithoutCaptions(
  before: EditorSnapshot,
  { removed }: ItemChanges,
  captionOf: ReadonlyMap<string, TranscriptCaption>,
): void {
  if (removed.length === 0) return
  const gone = new Set(removed)
  const { itemById, _updateItems } = ItemsStore.getState()
  // Counts only captions that the edit itself removed, whose clip is still there and has no other
  // caption. Those dropped by the sync are not in removed and leave no mark.
  const clipIds = before.items
    .filter(isTranscriptCaption)
    .filter(({ id, source }) => gone.has(id) && itemById.has(source.clipId) && !captionOf.has(source.clipId))
    .map(({ source }) => source.clipId)
  _updateItems(clipIds.map((id) => [id, { captionAutoAttach: false }]))
}
