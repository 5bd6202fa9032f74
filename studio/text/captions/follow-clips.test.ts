/*
 * Checks that captions made from a transcript keep up with their clip while the timeline is
 * edited. syncCaptionsWithClips is registered as a follow-up of edits, so the tests run ordinary
 * commands such as splitItem or moveItem and then read from the items store what became of the
 * captions. Each test begins with a video and its linked sound, both 240 frames long, and with
 * captions attached to the video. The later tests do the same for looks, which are graphics that
 * draw chosen cues in place of the captions. Times in cues are seconds and places on the timeline
 * are frames, 30 to the second.
 */
import type { GraphicSceneReference } from '@quobrix/agent-core/graphics/stored-scenes'
import { beforeAll, beforeEach, describe, expect, it } from 'vitest'
import { createCompoundClip } from '@/document/compositions/compound-clips'
import { CompositionsStore } from '@/document/core/compositions-store'
import {
  HistoryStore,
  registerEditFollowUp,
  runHistoryCommand,
  stepEditorHistory,
} from '@/document/core/history'
import { removeItems } from '@/document/core/item-commands'
import { copyItems } from '@/document/core/item-copies'
import type { ItemPatch } from '@/document/core/item-patch'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import type { CaptionCue, TimelineItem } from '@/document/records'
import { duplicateItems, moveItem } from '@/editing/clips/move'
import { joinItems, splitItem } from '@/editing/clips/split'
import { trimItem } from '@/editing/clips/trim'
import { addKeyframes } from '@/editing/keys/keyframe-commands'
import { dissolveClip } from '@/editing/structure/compound-requests'
import { enablePreparedTranscriptCaptions, syncTranscriptCaptions } from '../speech/transcript-attachment'
import { createTranscript } from '../speech/transcripts'
import { isTranscriptCaption, type TranscriptCaption } from './caption-items'
import { isCaptionLook } from './caption-looks'
import {
  attachCaptionLook,
  attachCaptionScenes,
  attachTranscriptCaptions,
  editCaptionCue,
  releaseCaptionLook,
} from './commands'
import { syncCaptionsWithClips } from './follow-clips'
import { drawnWords } from './pages'

/** One word a second, a line every two. */
const cues: CaptionCue[] = [0, 2, 4, 6].map((start) => ({
  id: `cue-${start}`,
  startSeconds: start,
  endSeconds: start + 2,
  text: `w${start} w${start + 1}`,
  words: [start, start + 1].map((at) => ({
    id: `w${at}`,
    text: `w${at}`,
    startSeconds: at,
    endSeconds: at + 1,
  })),
}))
const scene = { name: 'Pop', width: 1920, height: 1080, fps: 30 } as GraphicSceneReference

const items = () => ItemsStore.getState().items
/**
 * Ordered by start, so index 0 is the leftmost piece. The filter makes a new array, and sorting it
 * leaves the store's own list alone.
 */
const captions = () =>
  items()
    .filter(isTranscriptCaption)
    .sort((a, b) => a.from - b.from)
const linesOf = (caption: TranscriptCaption | undefined) => caption?.cues.map((cue) => cue.text)
const captionOf = (clipId: string) => captions().find((caption) => caption.source.clipId === clipId)
const shown = () =>
  captions().map((caption) => [
    caption.source.clipId,
    caption.from,
    caption.durationInFrames,
    linesOf(caption),
  ])
/**
 * Finds a piece by where it starts, as the id that a split gives to the right half is not known
 * beforehand. Only videos count, since the linked sound starts at the same frame.
 */
const clipAt = (frame: number) => items().find((item) => item.type === 'video' && item.from === frame)!

/** A shot of eight seconds with its linked sound, captioned. */
beforeEach(() => {
  const bonds = { linkedGroupId: 'shot', originId: 'origin', sourceDuration: 240 }
  fillTimeline({
    items: [makeClip('clip', 'V1', 0, 240, bonds), makeClip('sound', 'A1', 0, 240, bonds)],
  })
  // Attaching is a step of the history too, which the undo test below counts on.
  attachTranscriptCaptions([{ clipId: 'clip', transcript: { cues, updatedAt: 1 } }])
})
// Vitest runs beforeAll ahead of beforeEach wherever it is declared, so the follow-up is in place
// before the first captions are attached.
beforeAll(() => registerEditFollowUp('caption-clips', syncCaptionsWithClips))

describe('captions of a clip', () => {
  it('are not cut by themselves, but with the clip that they are linked with', () => {
    const { id } = captions()[0]!
    expect(splitItem(id, 90)).toEqual({ ok: false, reason: 'captions' })
    // Written straight into the store to put the captions in the clip's link group. The same split
    // that was refused now cuts them into 90 and 150 frames.
    ItemsStore.getState()._updateItem(id, { linkedGroupId: 'shot' })
    expect(splitItem(id, 90)).toMatchObject({ ok: true })
    expect(shown().map(([, from, length]) => [from, length])).toEqual([
      [0, 90],
      [90, 150],
    ])
  })

  it('go with a split, a trim and a move, and come back with undo', () => {
    expect(shown()).toEqual([['clip', 0, 240, ['w0 w1', 'w2 w3', 'w4 w5', 'w6 w7']]])
    // Frame 90 is 3 s, in the middle of the cue from 2 to 4 s, so w2 stays on the left and w3 goes
    // to the right.
    splitItem('clip', 90)
    const right = clipAt(90)
    expect(shown()).toEqual([
      ['clip', 0, 90, ['w0 w1', 'w2']],
      [right.id, 90, 150, ['w3', 'w4 w5', 'w6 w7']],
    ])
    // Both pieces hold the very same transcript cues, not copies, so neither loses the words that
    // its cut hides.
    expect(captions()[0]!.transcript.cues).toBe(captions()[1]!.transcript.cues)
    expect(new Set(captions().map((caption) => caption.trackId)).size).toBe(1)

    // Takes one more second from the right piece, which then starts at 4 s of the speech. That
    // drops w3 and leaves 120 frames.
    trimItem(right.id, 'start', 30)
    moveItem(right.id, 300)
    expect(shown()[1]).toEqual([right.id, 300, 120, ['w4 w5', 'w6 w7']])
    // Cue times count from the start of the caption, so the line said at 4 s now begins at 0.
    expect(captions()[1]!.cues[0]).toMatchObject({ startSeconds: 0, endSeconds: 2 })

    // Stops with one step left, the attaching of the captions, which the next undo takes back. The
    // two redos then bring back the captions and the first split.
    while (HistoryStore.getState().undoStack.length > 1) stepEditorHistory('undo')
    expect(shown()).toEqual([['clip', 0, 240, ['w0 w1', 'w2 w3', 'w4 w5', 'w6 w7']]])
    stepEditorHistory('undo')
    expect(captions()).toEqual([])
    stepEditorHistory('redo')
    stepEditorHistory('redo')
    expect(shown()).toHaveLength(2)
  })

  it('draw a line that a cut divides as one, on all its pieces', () => {
    const drawn = () =>
      captions().map(({ cues: lines }) =>
        lines.map((cue) =>
          drawnWords(cue)
            .map(({ text, startSeconds }) => `${text} ${startSeconds}`)
            .join(),
        ),
      )
    // A cut at 1 s divides the first line. Both pieces still draw it whole, and on the right w0
    // gets the time -1, before that piece begins.
    splitItem('clip', 30)
    const right = clipAt(30)
    expect(drawn()).toEqual([['w0 0,w1 1'], ['w0 -1,w1 0', 'w2 1,w3 2', 'w4 3,w5 4', 'w6 5,w7 6']])
    const before = captions()
    // A move to the place where the clip already stands has to leave the captions as they are.
    moveItem(clipAt(0).id, 0)
    expect(captions()).toEqual(before)
    // With a gap between the pieces the line is no longer shared, and each piece draws only its
    // own word.
    moveItem(right.id, 60)
    expect(drawn()).toEqual([['w0 0'], ['w1 0', 'w2 1,w3 2', 'w4 3,w5 4', 'w6 5,w7 6']])
  })

  it('are one again when the pieces are joined, and stand with a later piece when the first is deleted', () => {
    splitItem('clip', 90)
    const right = clipAt(90)
    joinItems(['clip', right.id])
    expect(shown()).toEqual([['clip', 0, 240, ['w0 w1', 'w2 w3', 'w4 w5', 'w6 w7']]])

    splitItem('clip', 90)
    removeItems(['clip', 'sound'])
    expect(shown()).toEqual([[clipAt(90).id, 90, 150, ['w3', 'w4 w5', 'w6 w7']]])
  })

  it('follow speed keys to where the words are said', () => {
    // At double speed the line from 2 s is said at 1 s and the speech ends at 4 s instead of 8.
    addKeyframes([{ itemId: 'clip', property: 'speedRamp', frame: 0, value: 2 }])
    const [caption] = captions()
    expect(linesOf(caption)).toHaveLength(4)
    expect(caption!.cues[1]!.startSeconds).toBeCloseTo(1, 1)
    expect(caption!.cues.at(-1)!.endSeconds).toBeCloseTo(4, 1)
  })

  it('come with a duplicate, on a track of their own where it lies over the clip', () => {
    // Adds the copies in a single history command, so that the follow-up sees them as one edit.
    const paste = (sources: TimelineItem[], from: number) =>
      runHistoryCommand('PASTE_ITEMS', () => {
        const places = sources.map(({ trackId }) => ({ from, trackId }))
        ItemsStore.getState()._addItems(copyItems(sources, places))
      })
    // Only the clip is pasted, and its captions have to come by themselves. The copy starts at 120
    // while the first captions run to 240, so the two cannot share a track.
    paste([ItemsStore.getState().itemById.get('clip')!], 120)
    const duplicate = clipAt(120)
    expect(linesOf(captionOf(duplicate.id))).toHaveLength(4)
    expect(captionOf(duplicate.id)!.trackId).not.toBe(captionOf('clip')!.trackId)

    // Captions pasted alone belong to a clip that has some already.
    paste([captionOf('clip')!], 500)
    expect(captions()).toHaveLength(2)
    // Clip and captions pasted together must not end up with two sets: the last entry is the one
    // set that belongs to the new clip.
    paste([ItemsStore.getState().itemById.get('clip')!, captionOf('clip')!], 600)
    expect(shown().at(-1)).toEqual([clipAt(600).id, 600, 240, ['w0 w1', 'w2 w3', 'w4 w5', 'w6 w7']])
  })

  it('cut out the copy of a layer that was copied with them, but without their clip', () => {
    const matte = { trackMatte: { itemId: captions()[0]!.id, mode: 'alpha' } } as const
    ItemsStore.getState()._addItem(makeClip('photo', 'V2', 0, 240, { type: 'image', ...matte } as ItemPatch))
    const ids = ['photo', captions()[0]!.id]
    const [copy] = duplicateItems(
      ids,
      ids.map((_, at) => ({ from: 300 * (at + 1), trackId: 'V1' })),
    )
    // The copied captions do not stay, as their clip was not copied, so the copied photo has to
    // keep the original captions as its matte and not an id that is gone.
    expect(captions()).toHaveLength(1)
    expect(ItemsStore.getState().itemById.get(copy!.id)).toMatchObject(matte)
  })

  it('stay away from the pieces of a clip that lost them by hand', () => {
    // Captions deleted by hand must not come back with the next split. Attaching them again ends
    // that, and the split at 45 gives captions to both pieces.
    removeItems([captionOf('clip')!.id])
    splitItem('clip', 90)
    expect(captions()).toEqual([])
    attachTranscriptCaptions([{ clipId: 'clip', transcript: { cues, updatedAt: 2 } }])
    splitItem('clip', 45)
    expect(captions()).toHaveLength(2)
  })

  it('take their keys along to where the new piece begins', () => {
    addKeyframes([{ itemId: captionOf('clip')!.id, property: 'opacity', frame: 120, value: 0.5 }])
    splitItem('clip', 90)
    const copy = captionOf(clipAt(90).id)!
    const lanes = KeyframesStore.getState().getKeyframesForItem(copy.id)!.properties
    // The key at 120 lies 30 frames after the cut at 90, and keys count from the start of their
    // item.
    expect(lanes[0]!.keyframes[0]).toMatchObject({ frame: 30, value: 0.5 })
  })

  it('change in all pieces when a line is edited', () => {
    // The edit names the left caption, though w3 is shown only in the right one: it reaches the
    // line through the shared transcript.
    splitItem('clip', 90)
    expect(
      editCaptionCue(captions()[0]!.id, 'cue-2', { type: 'word-text', wordId: 'w3', text: 'three' }),
    ).toBe(true)
    expect(captions().map(linesOf)).toEqual([
      ['w0 w1', 'w2'],
      ['three', 'w4 w5', 'w6 w7'],
    ])
    // The same edit again changes nothing and reports false.
    expect(
      editCaptionCue(captions()[0]!.id, 'cue-2', { type: 'word-text', wordId: 'w3', text: 'three' }),
    ).toBe(false)
  })
})

it('captions and their looks go into a compound clip with their clip', () => {
  const captionId = captionOf('clip')!.id
  attachCaptionLook({ captionId, cueIds: ['cue-0'], scene })
  const compositionId = createCompoundClip(undefined, ['clip']) || ''
  const inside = CompositionsStore.getState().getComposition(compositionId)!.items
  // Only the clip is named for the compound, yet its linked sound, its captions and their look go
  // in with it.
  expect(inside.map(({ type }) => type).sort()).toEqual(['audio', 'graphic', 'subtitle', 'video'])
  expect(captions()).toEqual([])
  dissolveClip(items().find(({ type }) => type === 'composition')!.id)
  expect(linesOf(captions()[0])).toHaveLength(4)
  expect(items().filter(isCaptionLook)).toHaveLength(1)
})

describe('a look of captions', () => {
  const looks = () => items().filter(isCaptionLook)

  it('lies over the lines that it draws, through cuts and trims', () => {
    const captionId = captionOf('clip')!.id
    // The ids come out of order and one is unknown. The look keeps the two known ones in the order
    // of the speech and covers 2 to 6 s, frames 60 to 180.
    const lookId = attachCaptionLook({ captionId, cueIds: ['cue-4', 'cue-2', 'gone'], scene })!
    expect(looks()).toMatchObject([
      { id: lookId, from: 60, durationInFrames: 120, captionLook: { cueIds: ['cue-2', 'cue-4'] } },
    ])
    expect(captionOf('clip')!.cues.map((cue) => cue.drawnBy === lookId)).toEqual([false, true, true, false])

    splitItem('clip', 120)
    expect(looks().map((look) => [look.from, look.durationInFrames])).toEqual([
      [60, 60],
      [120, 60],
    ])
    // The left clip now ends at frame 60, just where its piece of the look began, so that piece
    // goes and only the one at 120 is left.
    trimItem('clip', 'end', -60)
    expect(looks().map((look) => look.from)).toEqual([120])
  })

  it('draws all parts of a line that is split, or of which a piece is hidden', () => {
    // Lines that no look draws; it has to stay empty through the edits below.
    const unlike = () => captions().flatMap(({ cues: lines }) => lines.filter((cue) => !cue.drawnBy))
    const captionId = captionOf('clip')!.id
    attachCaptionLook({ captionId, cueIds: cues.map(({ id }) => id), scene })
    editCaptionCue(captionId, 'cue-6', { type: 'split-at-word', wordId: 'w7' })
    expect(linesOf(captionOf('clip'))).toEqual(['w0 w1', 'w2 w3', 'w4 w5', 'w6', 'w7'])
    expect(unlike()).toEqual([])
    expect(looks()).toMatchObject([{ from: 0, durationInFrames: 240 }])

    splitItem('clip', 90)
    // Hides only w2, the part of the line in the left piece. The right piece with w3 stays
    // visible, and the hidden part still belongs to the look.
    editCaptionCue(captionId, 'cue-2', { type: 'hidden', hidden: true }, ['w2'])
    expect(captions().map(({ cues: lines }) => lines.map(({ hidden }) => hidden ?? false))).toEqual([
      [false, true],
      [false, false, false, false],
    ])
    expect(unlike()).toEqual([])
    expect(looks().map(({ from, durationInFrames }) => [from, durationInFrames])).toEqual([
      [0, 90],
      [90, 150],
    ])

    // Takes back the hiding, the cut of the clip and the split of the line, in that order, which
    // leaves the look with its four first cues.
    stepEditorHistory('undo')
    stepEditorHistory('undo')
    stepEditorHistory('undo')
    expect(looks()).toMatchObject([{ captionLook: { cueIds: cues.map(({ id }) => id) } }])
  })

  it.each([false, true])(
    'draws the same speech of a new transcript, instead of the old: %s',
    (replaceExisting) => {
      const captionId = captionOf('clip')!.id
      attachCaptionLook({ captionId, cueIds: ['cue-2'], scene })
      // The segments run 0-2, 2-3, 3-4 and 4-8 s. The look drew the old line from 2 to 4 s, so it
      // has to pass to new2 and new3, whose ids are new.
      const segments = [0, 2, 3, 4].map((start, at) => ({
        text: `new${start}`,
        start,
        end: [2, 3, 4, 8][at]!,
      }))
      const settings = {
        mediaId: 'media',
        model: 'm',
        quantization: 'q',
        sourceRanges: [{ start: 0, end: 8 }],
      }
      const transcript = { ...createTranscript(settings, segments), updatedAt: 5 }
      if (replaceExisting) {
        enablePreparedTranscriptCaptions('media', transcript, { clipIds: ['clip'], replaceExisting })
      } else syncTranscriptCaptions(transcript)
      const [look] = looks()
      expect(look).toMatchObject({ from: 60, durationInFrames: 60 })
      const drawn = captionOf('clip')!.cues.filter(({ drawnBy }) => drawnBy === look?.id)
      expect(drawn.map(({ text }) => text)).toEqual(['new2', 'new3'])
    },
  )

  it('comes to several captions in one step, on one track', () => {
    splitItem('clip', 120)
    const cueIds = cues.map(({ id }) => id)
    const lines = captions().map(({ id }) => ({ captionId: id, cueIds }))
    const tracksOfLooks = () => new Set(looks().map(({ trackId }) => trackId)).size
    // Each caption is offered the ids of all four lines and takes those that it has. The unknown
    // caption gets no look and does not stop the others.
    const ids = attachCaptionScenes([...lines, { captionId: 'gone', cueIds }], { scene })
    expect(looks().map(({ id, from }) => [id, from])).toEqual([
      [ids[0], 0],
      [ids[1], 120],
    ])
    expect(tracksOfLooks()).toBe(1)
    // Attaching again replaces the looks, so only the new ids are found. Each call is one step of
    // the history, and two undos lead back to no looks.
    const others = attachCaptionScenes(lines, { scene })
    expect(looks().map(({ id }) => id)).toEqual(others)
    expect(tracksOfLooks()).toBe(1)
    stepEditorHistory('undo')
    stepEditorHistory('undo')
    expect(looks()).toEqual([])
  })

  it('gives lines up to another look or to the captions', () => {
    const captionId = captionOf('clip')!.id
    const first = attachCaptionLook({ captionId, cueIds: ['cue-0', 'cue-2'], scene })!
    const other = attachCaptionLook({ captionId, cueIds: ['cue-4'], scene })!
    // Takes cue-2 from the first look, which shrinks from 120 frames to the 60 of cue-0: a line is
    // drawn by one look at a time.
    const second = attachCaptionLook({ captionId, cueIds: ['cue-2'], scene })!
    expect(looks().map((look) => [look.id, look.from, look.durationInFrames])).toEqual([
      [first, 0, 60],
      [other, 120, 60],
      [second, 60, 60],
    ])
    expect(looks()[0]!.trackId).toBe(looks()[1]!.trackId)
    // Returns the number of lines given back. A look that has none left is removed.
    expect(releaseCaptionLook(captionId, ['cue-0', 'cue-2', 'cue-4'])).toBe(3)
    expect(looks()).toEqual([])
    expect(captionOf('clip')!.cues.every((cue) => cue.drawnBy === undefined)).toBe(true)
  })
})
