/*
 * Walks through opening, leaving and editing nested timelines, and checks that records, playhead,
 * settings and history stay in step. The stores are shared by the tests, so the timeline and the
 * compositions are filled anew before each one. The first group moves between timelines as a
 * person would; the second edits a timeline through `withComposition` while another stays open.
 * Several checks compare arrays by identity, because an unchanged array is how the stores show
 * that nothing was written.
 */
import { beforeEach, describe, expect, it } from 'vitest'
import type { Composition } from '../records'
import { CompositionsStore } from './compositions-store'
import { editFollowUps } from './edit-follow-ups'
import { HistoryStore, registerEditFollowUp, runHistoryCommand, stepEditorHistory } from './history'
import { ItemsStore } from './items-store'
import { CompositionNavigationStore } from './navigation-store'
import { PlaybackStore } from './playback-store'
import { SelectionStore } from './selection-store'
import { withComposition } from './snapshots'
import { fillTimeline, makeClip } from './timeline-fixture'
import { useTimelineStore } from './timeline-store'

/**
 * Runs at 25 frames per second while the main timeline has 30, so the rate tells which timeline's
 * settings are in force.
 */
const composition = (id: string, fields: Partial<Composition> = {}): Composition => ({
  id,
  name: id,
  editorKind: 'sequence',
  items: [makeClip(`${id}-clip`, 'V1', 0, 40)],
  tracks: [],
  fps: 25,
  width: 640,
  height: 360,
  durationInFrames: 40,
  ...fields,
})

const openItemIds = () => ItemsStore.getState().items.map((item) => item.id)
const storedFrom = (id: string) => CompositionsStore.getState().getComposition(id)?.items[0]?.from
/**
 * Taken once for all tests; the actions read the current state when they are called.
 */
const { enterComposition, leaveTo, switchToSequence } = CompositionNavigationStore.getState()

beforeEach(() => {
  fillTimeline({ items: [makeClip('main-clip', 'V1', 0, 50)] })
  CompositionsStore.getState().setCompositions([composition('outer'), composition('inner')])
})

describe('navigation', () => {
  it('brings edits of a composition into its record and returns to where the person was', () => {
    // Goes into the snapshot of the main timeline on entering, and comes back on leaving.
    PlaybackStore.getState().setCurrentFrame(17)
    enterComposition('outer')
    expect(openItemIds()).toEqual(['outer-clip'])
    expect(useTimelineStore.getState().fps).toBe(25)
    // The clip is 40 frames long, so a start at 60 makes the composition 100 frames long.
    ItemsStore.getState()._moveItem('outer-clip', 60)
    enterComposition('inner')
    ItemsStore.getState()._moveItem('inner-clip', 70)

    // Skips a level: `outer` is stashed and `inner` is open, and both must be written back.
    leaveTo(0)
    expect(openItemIds()).toEqual(['main-clip'])
    expect(PlaybackStore.getState().currentFrame).toBe(17)
    expect(useTimelineStore.getState().fps).toBe(30)
    expect([storedFrom('outer'), storedFrom('inner')]).toEqual([60, 70])
    expect(CompositionsStore.getState().getComposition('outer')?.durationInFrames).toBe(100)
  })

  it('holds the main timeline while sequences are open', () => {
    // Edited before the switch, so the held main timeline must carry the new start.
    ItemsStore.getState()._moveItem('main-clip', 5)
    switchToSequence('outer')
    // The sequence is closed below, and its playhead must outlast that.
    PlaybackStore.getState().setCurrentFrame(9)
    expect(CompositionNavigationStore.getState().mainHolder?.items[0]?.from).toBe(5)
    switchToSequence('inner')
    switchToSequence('outer')
    expect(PlaybackStore.getState().currentFrame).toBe(9)
    // An unknown id ends the switch before a timeline is closed, so `outer` stays open.
    switchToSequence('missing')
    expect(openItemIds()).toEqual(['outer-clip'])
    switchToSequence(null)
    expect(ItemsStore.getState().items[0]?.from).toBe(5)
    expect(CompositionNavigationStore.getState()).toMatchObject({
      activeCompositionId: null,
      mainHolder: null,
    })
  })

  it('changes nothing of a composition that is only looked at', () => {
    const { compositions } = CompositionsStore.getState()
    enterComposition('outer')
    leaveTo(0)
    // The same array, not an equal one: writing back an unedited timeline must not replace the
    // records.
    expect(CompositionsStore.getState().compositions).toBe(compositions)
  })
})

describe('withComposition', () => {
  // The command wraps the whole visit to the other timeline, so the visit makes one step of
  // history.
  const moveIn = (compositionId: string | null, itemId: string, from: number) =>
    runHistoryCommand('MOVE_ITEM', () =>
      withComposition(compositionId, () => ItemsStore.getState()._moveItem(itemId, from)),
    )

  it('edits a closed timeline as one step and leaves the open one as it is', () => {
    SelectionStore.getState().selectItems(['main-clip'])
    const { items } = ItemsStore.getState()
    moveIn('outer', 'outer-clip', 33)
    expect(storedFrom('outer')).toBe(33)
    expect(ItemsStore.getState().items).toBe(items)
    expect(SelectionStore.getState().selectedItemIds).toEqual(['main-clip'])
    expect(useTimelineStore.getState().fps).toBe(30)

    // The clip already starts at 33, so this command changes nothing and adds no step.
    moveIn('outer', 'outer-clip', 33)
    expect(HistoryStore.getState().undoStack).toHaveLength(1)
    stepEditorHistory('undo')
    expect(storedFrom('outer')).toBe(0)
  })

  it('reaches timelines that are held, and undo does too', () => {
    // The stash now holds the main timeline and `outer`, in that order, while `inner` is open.
    enterComposition('outer')
    enterComposition('inner')
    moveIn(null, 'main-clip', 12)
    moveIn('outer', 'outer-clip', 13)
    const held = () => CompositionNavigationStore.getState().stashStack.map((entry) => entry.items[0]?.from)
    expect(held()).toEqual([12, 13])
    expect(openItemIds()).toEqual(['inner-clip'])
    // Takes back the later edit, in `outer`; the main timeline keeps its 12 until the next undo.
    stepEditorHistory('undo')
    expect(held()).toEqual([12, 0])
    stepEditorHistory('undo')
    leaveTo(0)
    expect(ItemsStore.getState().items[0]).toMatchObject({ id: 'main-clip', from: 0 })
  })

  it('runs the follow-ups on the timeline that it edits', () => {
    const seen: string[] = []
    registerEditFollowUp('clip-markers', (before, { changed }) => {
      seen.push(`${before.items[0]?.id}: ${changed}`)
    })
    moveIn('outer', 'outer-clip', 33)
    // Removed before the check, so a failure there leaves no follow-up behind for other tests.
    editFollowUps.delete('clip-markers')
    // The first run sees the edited timeline and its changed clip, the second the open one with no
    // changes.
    expect(seen).toEqual(['outer-clip: outer-clip', 'main-clip: '])
  })

  it('puts both timelines back after a throw', () => {
    const { compositions } = CompositionsStore.getState()
    const breaks = () =>
      withComposition('outer', () => {
        ItemsStore.getState()._moveItem('outer-clip', 33)
        throw new Error('broken')
      })
    // The throw is caught inside the command, which therefore ends normally. The history stays
    // empty because the timelines are back as they were.
    runHistoryCommand('UPDATE_ITEM', () => expect(breaks).toThrow('broken'))
    expect(CompositionsStore.getState().compositions).toBe(compositions)
    expect(openItemIds()).toEqual(['main-clip'])
    expect(CompositionNavigationStore.getState().activeCompositionId).toBeNull()
    expect(HistoryStore.getState().undoStack).toEqual([])
    expect(() => withComposition('missing', () => {})).toThrow('There is no timeline missing.')
  })
})
