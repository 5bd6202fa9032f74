/*
 * Changes captions in the item store: it attaches transcripts to clips, edits and restyles lines,
 * joins subtitles and binds graphics that draw lines. Edits of lines and words are built as a
 * function from an old list of lines to a new one, which editCaptionTranscript runs on the
 * captions of the same medium; changes of look go through restyleCaptions. No state is kept here,
 * so functions read the store when called and write to it inside a history command. When lines are
 * replaced, keepLooks must follow within the same command, because graphics refer to lines by id.
 */
import type { GraphicSceneReference } from '@quobrix/agent-core/graphics/stored-scenes'
import { noteFeatureUse } from '@/base/telemetry'
import { getTimelineForComposition } from '@/document/compositions/compositions'
import { runHistoryCommand } from '@/document/core/history'
import { itemEnd, keepList } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { CompositionNavigationStore } from '@/document/core/navigation-store'
import { isTrackLocked } from '@/document/core/open-timeline'
import { patchRecord } from '@/document/core/patch-record'
import { clipSourceSeconds } from '@/document/core/source-window'
import { useTimelineStore } from '@/document/core/timeline-store'
import type {
  CaptionCue,
  CaptionItem,
  CaptionLookBinding,
  CaptionPresentation,
  CaptionWord,
  TimelineItem,
  Track,
} from '@/document/records'
import { shiftCueTimes } from '@/document/values/cue-times'
import {
  captionItemOf,
  createTranscriptCaptionItem,
  isSpeechClip,
  isTranscriptCaption,
  ROUNDING_SLACK,
  type TranscriptCaptionAttachment,
} from './caption-items'
import {
  type CaptionLines,
  type CaptionLook,
  createCaptionLook,
  drawnSpan,
  looksOfRenewedLines,
  type RenewedLines,
  releaseCuesFromOtherLooks,
} from './caption-looks'
import { captionLookTrack, chooseCaptionTrack } from './caption-tracks'
import { applyCueEdit, type CaptionCueEdit, clearCuePlacement, separatePiece } from './cue-edits'
import { PlacedItems } from './placed-items'
import { mergeCaptionPresentation } from './presentation'
import { captionLookOf } from './recipes'
import { rewordCue } from './word-edits'

/**
 * Null leaves the captions with these lines out of the edit. A transform that stamps lines itself
 * can pass the same moment on as updatedAt; without one, editCaptionTranscript puts in its own
 * time.
 */
type CueTransform = (cues: readonly CaptionCue[]) => { cues: CaptionCue[]; updatedAt?: number } | null

/** A null removes the field. */
type CaptionWordPatch = {
  [Field in 'emphasis' | 'breakAfter' | 'style' | 'motion']?: CaptionWord[Field] | null
}

type TimedWord = Pick<CaptionWord, 'startSeconds' | 'endSeconds'>

/** Seconds within which two times name the same word. */
const SAME_TIME = 0.0005

/** How far new words reach into the pause around their line. */
const WORD_ROOM_SECONDS = 0.5

/** New wording, which a later transcript leaves alone. */
const REWORDING: ReadonlySet<CaptionCueEdit['type']> = new Set(['word-text', 'insert-word', 'remove-word'])

/** Clips that have captions get the new lines in their old look. Answers the ids of the captions. */
export function attachTranscriptCaptions(
  attachments: readonly TranscriptCaptionAttachment[],
  { trackId: preferredTrackId }: { trackId?: string } = {},
): string[] {
  // Returns before a history command is opened, so an empty request leaves no entry.
  if (attachments.length === 0) return []
  return runHistoryCommand(
    'ATTACH_TRANSCRIPT_CAPTIONS',
    () => {
      const { items, itemById, tracks, setTracks, _addItems, _updateItems } = ItemsStore.getState()
      const canvas = getTimelineForComposition(CompositionNavigationStore.getState().activeCompositionId)
      const captions = items.filter(isTranscriptCaption)
      // A Map keeps the last entry of a repeated key, so the reversal lets the first caption in
      // item order win when a clip has more than one.
      const captionIdByClip = new Map(
        captions.map((item) => [item.source.clipId, item.id] as const).reverse(),
      )
      // Gains each new caption during the loop, since the store receives them only afterwards.
      // Without this, the choice of a track for the second clip would not know of the captions
      // just made for the first.
      const placed = new PlacedItems(items)
      const added: CaptionItem[] = []
      const renewed: Parameters<typeof _updateItems>[0][number][] = []
      const lines = new Map<string, RenewedLines>()
      // Carries tracks added for one clip on to the next. It stays the same array as long as no
      // track is added, which the check before setTracks relies on.
      let allTracks: readonly (typeof tracks)[number][] = tracks
      const captionIds = attachments.flatMap((attachment) => {
        const clip = itemById.get(attachment.clipId)
        // A clip that is gone or has no speech adds no id, so the answer can be shorter than the
        // request and its positions need not match.
        if (!isSpeechClip(clip)) return []
        const present = captionIdByClip.get(clip.id)
        if (present) {
          // The old lines are taken from the snapshot read at the start, because keepLooks needs
          // them after the store already holds the new ones.
          const before = itemById.get(present)?.transcript?.cues ?? []
          lines.set(present, { before, after: attachment.transcript.cues })
          // Captions that were hidden show again once they get a new transcript.
          renewed.push([present, { transcript: attachment.transcript, hidden: undefined }])
          return [present]
        }
        const choice = chooseCaptionTrack(allTracks, placed, clip, preferredTrackId)
        allTracks = choice.tracks
        const neighbour = placed.nearestCaption(choice.track.id, clip.from)
        const caption = createTranscriptCaptionItem(clip, attachment, choice.track.id, neighbour, canvas)
        placed.add(caption)
        added.push(caption)
        captionIdByClip.set(clip.id, caption.id)
        return [caption.id]
      })
      if (renewed.length > 0) _updateItems(renewed)
      // Runs after the new lines are written, as it reads the items from the store again to find
      // the graphics bound to them.
      keepLooks(lines)
      // Tracks go in before the captions, so that no caption names a track the store does not have
      // yet.
      if (allTracks !== tracks) setTracks([...allTracks])
      _addItems(added)
      // The clip may have been left without captions by hand before.
      _updateItems(
        added.flatMap((item) =>
          isTranscriptCaption(item) ? [[item.source.clipId, { captionAutoAttach: undefined }] as const] : [],
        ),
      )
      // Renewed captions do not count as a use; only newly made ones do.
      if (added.length > 0) noteFeatureUse('captions')
      return captionIds
    },
    { count: attachments.length },
  )
}

/** Of a line that a cut divided, the named piece alone is changed; it becomes a line of its own. */
export function editCaptionCue(
  itemId: string,
  cueId: string,
  edit: CaptionCueEdit,
  pieceWordIds: readonly string[] = [],
): boolean {
  // Taken once outside the transform, which can run for several lists of lines, so that all
  // captions changed by this edit carry the same time.
  const now = Date.now()
  const transform: CueTransform = (cues) => {
    // The piece may come back under a new id, so everything below uses piece.cueId and not cueId.
    // Without piece words the list and the id stay as they are.
    const piece = separatePiece(cues, cueId, pieceWordIds)
    const at = piece.cues.findIndex(({ id }) => id === piece.cueId)
    // Only an inserted word needs to know the pause around the line, and pauseAround may not be
    // called with an index of -1.
    const isInsertion = edit.type === 'insert-word' && at >= 0
    const placed = isInsertion ? { ...edit, pause: pauseAround(piece.cues, at, itemId) } : edit
    // When the edit is refused this is null, and the split made for the piece is dropped along
    // with it.
    const next = applyCueEdit(piece.cues, piece.cueId, placed)
    const marked = REWORDING.has(edit.type)
      ? next?.map((cue) => (cue.id === piece.cueId ? { ...cue, textEditedAt: now } : cue))
      : next
    return marked ? { cues: marked, updatedAt: now } : null
  }
  return editCaptionTranscript(itemId, transform) > 0
}

/** Of a line that a cut divided, only the words of the named piece are replaced. */
export function updateCaptionCueText(
  itemId: string,
  cueId: string,
  text: string,
  pieceWordIds?: readonly string[],
): boolean {
  const now = Date.now()
  const wanted = text.trim()
  const rewordIn = (cues: readonly CaptionCue[]) => {
    const at = cues.findIndex(({ id }) => id === cueId)
    const cue = cues[at]
    // A blank text is refused rather than taken as a wish to delete the line.
    if (!cue || wanted === '') return null
    const next = rewordCue(cue, wanted, now, pieceWordIds, pauseAround(cues, at, itemId))
    // The comparison is by wording, so typing the same text again neither stamps the line nor
    // writes to the store.
    return next.text === cue.text ? null : { cues: cues.with(at, { ...next, textEditedAt: now }) }
  }
  return editCaptionTranscript(itemId, rewordIn) > 0
}

/** Where new words of a line may stand: up to the lines beside it, and in what the clip plays. */
function pauseAround(cues: readonly CaptionCue[], at: number, itemId: string) {
  // The index must name a line, which both callers check first. For a line from 1 to 4 s between
  // one that ends at 0.8 and one that starts at 4.2, the answer is 0.8 to 4.2. If the line before
  // ended at 0.2, the half second of reach would stop it at 0.5.
  const { startSeconds, endSeconds } = cues[at]!
  const played = playedStretch(itemId)
  // The first line may reach back towards 0. The last has no room behind it, since its own end
  // stands in for the start of a next line.
  const before = cues[at - 1]?.endSeconds ?? 0
  const after = cues[at + 1]?.startSeconds ?? endSeconds
  return {
    startSeconds: Math.max(
      played.startSeconds,
      Math.min(startSeconds, before),
      startSeconds - WORD_ROOM_SECONDS,
    ),
    endSeconds: Math.min(played.endSeconds, Math.max(endSeconds, after), endSeconds + WORD_ROOM_SECONDS),
  }
}

/** Of the source of captions, in seconds. */
function playedStretch(itemId: string) {
  const { itemById } = ItemsStore.getState()
  const caption = itemById.get(itemId)
  const clip = isTranscriptCaption(caption) ? itemById.get(caption.source.clipId) : undefined
  // Subtitles with lines of their own, and captions whose clip is gone, have no played stretch to
  // keep to, so only the neighbouring lines and the reach limit them.
  if (!clip) return { startSeconds: 0, endSeconds: Number.POSITIVE_INFINITY }
  const { start, end } = clipSourceSeconds(clip, useTimelineStore.getState().fps)
  return { startSeconds: start, endSeconds: end }
}

/** Names words by an item, the captions or their clip, and by their times in the source. Answers the captions changed. */
export function updateCaptionWords(
  words: readonly ({ itemId: string } & TimedWord)[],
  patch: CaptionWordPatch,
): number {
  // Null becomes undefined, the form in which patchRecord is told to drop a field. Fields that the
  // patch does not name are missing here as well and stay untouched on the word.
  const fields = Object.fromEntries(
    Object.entries(patch).map(([field, value]) => [field, value ?? undefined]),
  ) as Partial<CaptionWord>
  // A style is laid over the one the word has, so settings it does not mention survive. The other
  // fields are replaced whole, and a null style removes all of the word's style.
  const restyleWord = (word: CaptionWord) =>
    patchRecord(word, fields.style ? { ...fields, style: { ...word.style, ...fields.style } } : fields)
  return runHistoryCommand(
    'STYLE_CAPTION_WORDS',
    () => {
      const { items, itemById } = ItemsStore.getState()
      // A subtitle item stands for itself; any other item is taken as a clip and its captions are
      // looked up. Undefined means there are none, and the loop passes over it.
      const captionIdOf = ({ itemId }: { itemId: string }) =>
        itemById.get(itemId)?.type === 'subtitle' ? itemId : captionItemOf(items, itemId)?.id
      let changed = 0
      // The set brings words of the same captions together, so that they are restyled in one pass,
      // even if some name the clip and others the captions.
      for (const captionId of new Set(words.map(captionIdOf))) {
        if (!captionId) continue
        const named = words.filter((word) => captionIdOf(word) === captionId)
        const restyle = (cue: CaptionCue): CaptionCue => {
          const restyleNamed = (word: CaptionWord) =>
            named.some((other) => isSameTime(word, other)) ? restyleWord(word) : word
          // The identity check below counts on keepList handing back the same list when no word
          // changed. A line without words passes as unchanged too.
          const next = cue.words && keepList(cue.words, restyleNamed)
          return next === cue.words ? cue : { ...cue, words: next }
        }
        // One named item can add more than one here, because the edit reaches all captions of the
        // medium.
        changed += editCaptionTranscript(captionId, (cues) => changeCues(cues, restyle))
      }
      return changed
    },
    { count: words.length },
  )
}

/** Any change of lines: of all captions of the medium, or of this clip's alone. Answers how many captions changed. */
export function editCaptionTranscript(
  itemId: string,
  transform: CueTransform,
  scope: 'media' | 'clip' = 'media',
): number {
  const { items, itemById } = ItemsStore.getState()
  const caption = itemById.get(itemId)
  if (caption?.type !== 'subtitle') return 0
  // Captions on locked tracks are left out one by one, so they keep their old lines while others
  // of the same medium change.
  const targets = (scope === 'media' ? captionsOfSameMedia(items, caption) : [caption]).filter(isUnlocked)
  const now = Date.now()
  // Keyed by the list object itself: captions that share one list get a single run of the
  // transform and share the new list afterwards. The test is has rather than get, since null is a
  // result worth remembering too.
  const results = new Map<CaptionCue[], ReturnType<CueTransform>>()
  const edited = new Map<string, RenewedLines>()
  const patches = targets.flatMap((target) => {
    const { transcript } = target
    const cues = transcript?.cues ?? target.cues
    if (!results.has(cues)) results.set(cues, transform(cues))
    const result = results.get(cues)
    if (!result) return []
    edited.set(target.id, { before: cues, after: result.cues })
    const updatedAt = result.updatedAt ?? now
    // Lines inside a transcript are replaced there and the item keeps its place. Subtitles with
    // lines of their own may have to grow, so their start and length are worked out again.
    const patch = transcript
      ? { transcript: { ...transcript, cues: result.cues, updatedAt } }
      : spanOfLines(target, result.cues)
    return [[target.id, patch] as const]
  })
  // No history entry is made when no caption changed.
  if (patches.length === 0) return 0
  runHistoryCommand(
    'EDIT_CAPTIONS',
    () => {
      // The lines are written first and the graphics bound to them follow in the same history
      // command, so the two changes belong to one step.
      ItemsStore.getState()._updateItems(patches)
      keepLooks(edited)
    },
    { itemId },
  )
  return patches.length
}

/** Lines with times of their own may begin before the others did, or end after them. */
function spanOfLines(
  { from, durationInFrames }: CaptionItem,
  cues: CaptionCue[],
): Pick<CaptionItem, 'from' | 'durationInFrames' | 'cues'> {
  // Line times count from the start of the item. At 30 fps, an item at frame 100 with 60 frames
  // and a line from -0.5 to 1 s has an earliest frame of -15: it moves to 85, lasts 75 frames, and
  // its lines shift by +0.5 s, which keeps them at the same place on the timeline. The item grows
  // but never shrinks, as the reductions start from 0 and the present length.
  const { fps } = useTimelineStore.getState()
  const frames = cues.map((cue) => [cue.startSeconds * fps, cue.endSeconds * fps] as const)
  // The slack keeps a product that lies a hair off a whole frame from being rounded to one frame
  // more.
  const earlier = frames.reduce((first, [start]) => Math.min(first, Math.floor(start + ROUNDING_SLACK)), 0)
  const end = frames.reduce(
    (last, [, to]) => Math.max(last, Math.ceil(to - ROUNDING_SLACK)),
    durationInFrames,
  )
  return {
    from: from + earlier,
    durationInFrames: end - earlier,
    cues: earlier === 0 ? cues : cues.map((cue) => shiftCueTimes(cue, -earlier / fps)),
  }
}

/** Answers how many captions changed. */
export function updateCaptionPresentation(
  itemIds: readonly string[],
  patch: Partial<CaptionPresentation>,
): number {
  const { itemById } = ItemsStore.getState()
  return restyleCaptions(
    itemIds.flatMap((id) => {
      const item = itemById.get(id)
      return item?.type === 'subtitle' ? [item] : []
    }),
    patch,
  )
}

/** One look for all captions of the medium, whose lines give up their own places. */
export function applyCaptionLookToMedia(
  itemId: string,
  cueId: string,
  patch: Partial<CaptionPresentation>,
): number {
  const { items, itemById } = ItemsStore.getState()
  const caption = itemById.get(itemId)
  // Subtitles with lines of their own are refused, as is a line the captions no longer have.
  if (!isTranscriptCaption(caption) || !caption.transcript.cues.some((cue) => cue.id === cueId)) return 0
  const updatedAt = Date.now()
  return restyleCaptions(captionsOfSameMedia(items, caption), patch, ({ transcript }) => {
    // Null when no line had a place of its own; the transcript is then left out of the patch and
    // its updatedAt does not move.
    const cleared = transcript && changeCues(transcript.cues, clearCuePlacement)
    return cleared ? { transcript: { ...transcript, cues: cleared.cues, updatedAt } } : {}
  })
}

/** Joins the subtitles that lie over a clip into one item. */
export function consolidateCaptions(clipId: string): string | null {
  const { items, itemById, _updateItem, _removeItems } = ItemsStore.getState()
  const { fps } = useTimelineStore.getState()
  const clip = itemById.get(clipId)
  // Sorted by start, so the first part is the earliest and the shifts below are never negative.
  // Parts on locked tracks stay as they are.
  const parts = clip ? subtitlesOver(clip, items).filter(isUnlocked) : []
  const [first, ...others] = parts
  if (!first || others.length === 0) return null
  // Each part counts its times from its own start. At 30 fps, with the first part at frame 30 and
  // another at 90, a line at 0.5 s moves by 2 s to 2.5 s.
  const cues = parts.flatMap((part) =>
    part.cues.map((cue) => shiftCueTimes(cue, (part.from - first.from) / fps)),
  )
  // The part that starts last need not end last, so the end is looked for among all of them.
  const end = Math.max(...parts.map(itemEnd))
  runHistoryCommand(
    'CONSOLIDATE_CAPTIONS',
    () => {
      // The other parts go before the first one is widened, so it does not grow over items that
      // are about to vanish.
      _removeItems(others.map(({ id }) => id))
      _updateItem(first.id, { cues, durationInFrames: end - first.from })
    },
    { clipId },
  )
  return first.id
}

/** A graphic draws these lines from now on, one there is or a new one of a stored scene. Answers its id. */
export function attachCaptionLook(
  request: CaptionLines & { look?: string } & ({ graphicId: string } | SceneOfLook),
): string | null {
  if ('scene' in request) return attachCaptionScenes([request], request)[0] ?? null
  const { itemById } = ItemsStore.getState()
  const graphic = itemById.get(request.graphicId)
  // Undefined unless the item is a transcript caption that has at least one of the wanted lines.
  const binding = bindLines(itemById.get(request.captionId), request)
  if (!binding || graphic?.type !== 'graphic') return null
  const { captionId, cueIds } = binding
  // The scene gets its words from the bound captions; its other inputs stay.
  const sceneInputs = { ...graphic.sceneInputs, words: { itemId: captionId } }
  runHistoryCommand(
    'ATTACH_CAPTION_LOOK',
    () => {
      ItemsStore.getState()._updateItem(graphic.id, { captionLook: binding, sceneInputs })
      // By now the store shows this graphic holding the lines, so its id is passed to keep it from
      // losing them again.
      releaseCues([binding], graphic.id)
    },
    { captionId, count: cueIds.length },
  )
  return graphic.id
}

interface SceneOfLook {
  scene: GraphicSceneReference
  label?: string
}

/** A new graphic for the lines of each caption clip. Answers their ids. */
export function attachCaptionScenes(
  lines: readonly CaptionLines[],
  { scene, label, look }: SceneOfLook & { look?: string },
): string[] {
  return runHistoryCommand(
    'ATTACH_CAPTION_LOOK',
    () => {
      const { items, itemById, tracks, setTracks, _addItems } = ItemsStore.getState()
      const { fps } = useTimelineStore.getState()
      const placed = new PlacedItems(items)
      let allTracks: readonly Track[] = tracks
      const looks = lines.flatMap((ofCaption) => {
        const caption = itemById.get(ofCaption.captionId)
        const binding = bindLines(caption, { ...ofCaption, look })
        if (caption?.type !== 'subtitle' || !binding) return []
        const drawn = new Set(binding.cueIds)
        // Where no span can be worked out for the drawn lines, the graphic takes that of the whole
        // caption item.
        const span = drawnSpan(caption, ({ id }) => drawn.has(id), fps) ?? caption
        const choice = captionLookTrack(caption, span, placed, allTracks)
        allTracks = choice.tracks
        const made = createCaptionLook(caption, { scene, label, trackId: choice.track.id }, binding)
        placed.add(made)
        return [made]
      })
      if (allTracks !== tracks) setTracks([...allTracks])
      // Older looks let go of the lines before the new graphics are added. The new ones are not in
      // the store at this point, so no look has to be spared, unlike in attachCaptionLook.
      releaseCues(looks.map(({ captionLook }) => captionLook))
      _addItems(looks)
      return looks.map(({ id }) => id)
    },
    { count: lines.length },
  )
}

/** In the order of the lines; none where the captions have none of them. */
function bindLines(
  caption: TimelineItem | undefined,
  { captionId, cueIds, look }: CaptionLines & { look?: string },
): CaptionLookBinding | undefined {
  // Walking the transcript rather than the request sorts the ids and drops unknown and repeated
  // ones: with lines a, b, c, a request for c, a, x, a gives a, c.
  const wanted = new Set(cueIds)
  const cues = isTranscriptCaption(caption) ? caption.transcript.cues : []
  const known = cues.flatMap(({ id }) => (wanted.has(id) ? [id] : []))
  return known.length > 0 ? { captionId, cueIds: known, ...(look && { look }) } : undefined
}

/** The captions draw these lines themselves again. Answers how many looks gave some up. */
export function releaseCaptionLook(captionId: string, cueIds: readonly string[]): number {
  return releaseCaptionLooks([{ captionId, cueIds }])
}

export function releaseCaptionLooks(lines: readonly CaptionLines[]): number {
  return runHistoryCommand('RELEASE_CAPTION_LOOK', () => releaseCues(lines), {
    captionIds: lines.map(({ captionId }) => captionId),
  })
}

/**
 * Looks that still have lines are written back, and those left with none are removed from the
 * timeline. It opens no history command itself, so callers run it inside theirs. A look named by
 * keptLookId is passed over.
 */
function releaseCues(lines: readonly CaptionLines[], keptLookId?: string): number {
  const { items, _removeItems } = ItemsStore.getState()
  const { changed, emptied } = releaseCuesFromOtherLooks(items, lines, keptLookId)
  rebindLooks(changed)
  _removeItems(emptied.map(({ id }) => id))
  return changed.length + emptied.length
}

/** By the captions that held the lines before. Runs within the command that renewed them. */
export function keepLooks(renewed: ReadonlyMap<string, RenewedLines>): void {
  rebindLooks(looksOfRenewedLines(ItemsStore.getState().items, renewed))
}

function rebindLooks(looks: readonly CaptionLook[]): void {
  ItemsStore.getState()._updateItems(
    looks.map(({ id, captionLook, sceneInputs }) => [id, { captionLook, sceneInputs }]),
  )
}

/**
 * Patches are worked out before the history command, so a call that changes nothing leaves no
 * entry. A caption counts once, whether its look, its transcript or both change.
 */
function restyleCaptions(
  captions: readonly CaptionItem[],
  patch: Partial<CaptionPresentation>,
  alsoChange: (caption: CaptionItem) => Partial<Pick<CaptionItem, 'transcript'>> = () => ({}),
): number {
  const patches = captions.filter(isUnlocked).flatMap((caption) => {
    // A whole look needs nothing of what the captions were drawn in without one.
    const current = patch.recipeId ? caption.captionPresentation : captionLookOf(caption)
    const merged = mergeCaptionPresentation(current, patch)
    if (!merged) return []
    // Compared by content. A caption without a presentation gives undefined here, which equals no
    // string, so it gets the merged one.
    const isSame = JSON.stringify(merged) === JSON.stringify(caption.captionPresentation)
    // The lines may have changed although the look is the same, and such a caption is still
    // patched and counted.
    const change = { ...(!isSame && { captionPresentation: merged }), ...alsoChange(caption) }
    return Object.keys(change).length > 0 ? [[caption.id, change] as const] : []
  })
  if (patches.length === 0) return 0
  runHistoryCommand('STYLE_CAPTIONS', () => ItemsStore.getState()._updateItems(patches), {
    count: patches.length,
  })
  return patches.length
}

function isUnlocked({ trackId }: CaptionItem): boolean {
  return !isTrackLocked(trackId)
}

/**
 * Subtitles with lines of their own are answered alone, even if others come from the same medium.
 */
function captionsOfSameMedia(items: readonly TimelineItem[], caption: CaptionItem): CaptionItem[] {
  if (!isTranscriptCaption(caption)) return [caption]
  return items.filter(isTranscriptCaption).filter(({ source }) => source.mediaId === caption.source.mediaId)
}

/** Subtitles with lines of their own that lie over a clip, in order. */
export function subtitlesOver(clip: TimelineItem, items: readonly TimelineItem[]): CaptionItem[] {
  // The subtitle must lie wholly within the clip, though the edges may touch. For a clip over
  // frames 0 to 100, one from 90 to 110 is left out.
  const isOver = (item: TimelineItem): item is CaptionItem =>
    item.type === 'subtitle' &&
    !isTranscriptCaption(item) &&
    item.mediaId === clip.mediaId &&
    item.from >= clip.from &&
    itemEnd(item) <= itemEnd(clip)
  return items.filter(isOver).sort((a, b) => a.from - b.from)
}

/**
 * Both ends must agree: starts of 1.2 and 1.2004 match, 1.2 and 1.2006 do not.
 */
function isSameTime(a: TimedWord, b: TimedWord): boolean {
  return (
    Math.abs(a.startSeconds - b.startSeconds) < SAME_TIME && Math.abs(a.endSeconds - b.endSeconds) < SAME_TIME
  )
}

/** Null when nothing changes. */
export function changeCues(
  cues: readonly CaptionCue[],
  change: (cue: CaptionCue) => CaptionCue,
): { cues: CaptionCue[] } | null {
  // A line counts as changed when it is another object, so the given function must return the same
  // one where it has nothing to do.
  const next = cues.map(change)
  return next.some((cue, at) => cue !== cues[at]) ? { cues: next } : null
}
