/*
 * Runs the commands behind the timeline keys against the real stores and reads back spans,
 * transitions, undo steps and notices. Before each test the timeline is filled with three linked
 * pairs of picture and sound on V1 and A1, between a locked title and locked music. The tests then
 * move the playhead or set a selection, call commands as a key would, and compare what the stores
 * hold. The order of calls within a test matters, since each command works on what the one before
 * it left.
 */
import { beforeEach, expect, test } from 'vitest'
import { installNoticePresenter, type Notice } from '@/base/notices'
import { HistoryStore } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { PlaybackStore } from '@/document/core/playback-store'
import { SelectionStore } from '@/document/core/selection-store'
import { fillTimeline, makeClip, makeCrossfade, spansOnTrack } from '@/document/core/timeline-fixture'
import { TransitionsStore } from '@/document/core/transitions-store'
import { clipHotkeys } from './clip-hotkeys'

/**
 * Replaced by an empty list before each test, so that a notice counts only for the test that
 * caused it.
 */
let told: Notice[]

const at = (frame: number) => PlaybackStore.getState().setCurrentFrame(frame)
const playhead = () => PlaybackStore.getState().currentFrame

beforeEach(() => {
  told = []
  installNoticePresenter((notice) => told.push(notice))
  const pair = (name: string) => ({ linkedGroupId: name })
  fillTimeline({
    items: [
      makeClip('title', 'V2', 0, 300),
      makeClip('one', 'V1', 0, 100, pair('1')),
      makeClip('two', 'V1', 100, 200, pair('2')),
      makeClip('three', 'V1', 200, 300, pair('3')),
      makeClip('sound1', 'A1', 0, 100, pair('1')),
      makeClip('sound2', 'A1', 100, 200, pair('2')),
      makeClip('sound3', 'A1', 200, 300, pair('3')),
      makeClip('music', 'A2', 0, 300),
    ],
    tracks: { V2: { order: -1, locked: true }, A2: { locked: true } },
  })
  // The stores are shared by the tests, so an active track could otherwise stay from one to the
  // next.
  SelectionStore.getState().setActiveTrack(null)
})

test('a film is cut down without a selection: whole clips, heads, tails and gaps', () => {
  // Frame 100 is the first of the second pair, which goes as a whole; the third pair moves up into
  // 100 to 200.
  at(100)
  clipHotkeys.RIPPLE_DELETE?.()
  expect([spansOnTrack('V1').length, spansOnTrack('A1').length, playhead()]).toEqual([2, 2, 100])

  // The split makes 100 to 130 and 130 to 200. The head of 30 frames goes, so the 70 frames behind
  // it end up at 100 to 170, and the playhead goes back with them.
  at(130)
  clipHotkeys.SPLIT_AT_PLAYHEAD?.()
  clipHotkeys.RIPPLE_DELETE?.()
  expect([spansOnTrack('V1')[1], playhead()]).toEqual([[100, 170], 100])

  at(40)
  clipHotkeys.SPLIT_AT_PLAYHEAD?.()
  // Without this the cut would take a selected clip; now it takes the one at the playhead, the
  // tail from 40 to 100.
  clipHotkeys.CLEAR_SELECTION?.()
  clipHotkeys.CUT?.()
  expect(spansOnTrack('A1')).toEqual([
    [0, 40],
    [100, 170],
  ])
  // No clip is left at frame 40, so the same key closes the gap of 60 frames: 100 to 170 becomes
  // 40 to 110.
  clipHotkeys.RIPPLE_DELETE?.()
  expect(spansOnTrack('V1')).toEqual([
    [0, 40],
    [40, 110],
  ])
  // Neither locked track has moved, and none of these steps had anything to tell.
  expect([spansOnTrack('V2'), spansOnTrack('A2')]).toEqual([[[0, 300]], [[0, 300]]])
  expect(told).toEqual([])
})

// Both frames lie in the second clip, 100 to 200: frame 101 is 1 behind its start and takes the
// cut before it, frame 199 is 1 before its end and takes the cut after it.
test.each([
  [101, 'one'],
  [199, 'two'],
])('a crossfade goes to the cut beside frame %i', (frame, leftClipId) => {
  at(frame)
  clipHotkeys.ADD_CROSSFADE?.()
  expect(TransitionsStore.getState().transitions).toMatchObject([{ leftClipId }])
})

test('a crossfade goes to every cut between the selected clips, in one step', () => {
  SelectionStore.getState().selectItems(['one', 'sound1', 'two', 'sound2', 'three'])
  clipHotkeys.ADD_CROSSFADE?.()
  const { transitions } = TransitionsStore.getState()
  // The cuts between the selected sounds get no transition of their own.
  expect(transitions.map(({ leftClipId }) => leftClipId)).toEqual(['one', 'two'])
  expect(HistoryStore.getState().undoStack).toHaveLength(1)
})

// Taking out frames 50 to 80 of the title also takes them out of the long shot below, which falls
// into two pieces. The action of the notice brings both clips back.
test('a ripple that cuts other tracks along says so, and goes back in one step', () => {
  fillTimeline({ items: [makeClip('title', 'V2', 50, 80), makeClip('shot', 'V1', 0, 300)] })
  SelectionStore.getState().selectItems(['title'])
  clipHotkeys.RIPPLE_DELETE?.()
  expect(spansOnTrack('V1')).toHaveLength(2)
  expect(told).toHaveLength(1)
  told[0]!.action!.onClick()
  expect([spansOnTrack('V1'), spansOnTrack('V2')]).toEqual([[[0, 300]], [[50, 80]]])
})

test('the delete key takes nothing that is not selected', () => {
  clipHotkeys.DELETE?.()
  expect(spansOnTrack('V1')).toHaveLength(3)
})

test('a selected transition gives its look to others, which go together', () => {
  const { selectTransition, selectTransitions, selectItems } = SelectionStore.getState()
  const looks = () => TransitionsStore.getState().transitions.map(({ presentation }) => presentation)
  const steps = () => HistoryStore.getState().undoStack.length
  ItemsStore.getState()._addItem(makeClip('four', 'V1', 300, 350))
  TransitionsStore.getState().setTransitions([
    { ...makeCrossfade('one', 'two'), presentation: 'wipe' },
    makeCrossfade('two', 'three'),
    makeCrossfade('three', 'four'),
  ])
  selectTransition('one-two')
  clipHotkeys.COPY?.()
  selectTransitions(['two-three', 'three-four'])
  clipHotkeys.PASTE?.()
  // Both targets change in a single undo step; the deletion below is the second.
  expect([looks(), steps()]).toEqual([['wipe', 'wipe', 'wipe'], 1])
  clipHotkeys.DELETE?.()
  expect([looks(), steps()]).toEqual([['wipe'], 2])

  // A selection of clips turns the same two keys back to clips: the 100 frames of the third one
  // land at the playhead.
  selectItems(['three'])
  clipHotkeys.COPY?.()
  at(400)
  clipHotkeys.PASTE?.()
  expect(spansOnTrack('V1').at(-1)).toEqual([400, 500])
})
