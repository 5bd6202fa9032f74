/*
 * Drives the real stores through commands, undo and redo, on a timeline that starts with clip a at
 * 0 to 50 and clip b at 100 to 150. Clip places show what a step did; `toBe` on lists shows that
 * untouched or restored records are the same objects, which equal copies would not prove. The
 * stores are shared by all tests, so a hook refills them before each one. Later groups pause an
 * edit halfway, change the plan or the open timeline between steps, and swap the global follow-ups
 * for ones that log their calls.
 */
import type { ProjectPlan } from '@quobrix/agent-core/plan/records'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { createCompositeComposition } from '../compositions/compositions'
import { createCompoundClip } from '../compositions/compound-clips'
import type { Project } from '../records'
import { AssetOrganizationStore, EMPTY_ORGANIZATION } from './asset-organization-store'
import { editFollowUps, type FollowUpOrder } from './edit-follow-ups'
import {
  HistoryStore,
  nextHistoryEntry,
  registerEditFollowUp,
  runHistoryCommand,
  runInTurn,
  runLongCommand,
  stepEditorHistory,
} from './history'
import { historyLabel, type StepName } from './history-labels'
import { ItemsStore } from './items-store'
import { holdLiveEdit } from './live-edits'
import { clearInOutPoints, setOutPoint } from './marker-commands'
import { MarkersStore } from './markers-store'
import { CompositionNavigationStore } from './navigation-store'
import { PlanStore } from './plan-store'
import { PlaybackStore } from './playback-store'
import { CurrentProjectStore } from './project-store'
import { captureEditorSnapshot } from './snapshots'
import { fillTimeline, makeClip, spansOnTrack } from './timeline-fixture'
import { useTimelineStore } from './timeline-store'

/**
 * Called bare, `_moveItem` writes to the store without recording a step; `move` wraps it in a
 * command. Tests use the bare one inside commands, or to change clips behind the history's back.
 */
const { _moveItem } = ItemsStore.getState()
const move = (id: string, from: number) => runHistoryCommand('MOVE_ITEM', () => _moveItem(id, from), { id })
const stepNames = () => HistoryStore.getState().undoStack.map((entry) => entry.type)

beforeEach(() => {
  CurrentProjectStore.setState({ currentProject: null })
  fillTimeline({ items: [makeClip('a', 'V1', 0, 50), makeClip('b', 'V1', 100, 150)] })
  PlanStore.setState({ projectId: null, plan: null, unreadable: undefined })
  AssetOrganizationStore.setState({ projectId: null, organization: EMPTY_ORGANIZATION })
})

describe('commands', () => {
  it('puts the very lists back and forth', () => {
    const before = captureEditorSnapshot()
    move('b', 200)
    const after = captureEditorSnapshot()
    // Only b moved, so the record of a is shared by both snapshots.
    expect(after.items[0]).toBe(before.items[0])

    expect(stepEditorHistory('undo')).toBe(true)
    expect(captureEditorSnapshot().items).toBe(before.items)
    expect(spansOnTrack('V1')).toEqual([
      [0, 50],
      [100, 150],
    ])
    expect(stepEditorHistory('redo')).toBe(true)
    expect(captureEditorSnapshot().items).toBe(after.items)
    expect(stepEditorHistory('redo')).toBe(false)
  })

  it('joins nested commands into the outermost step and records nothing for no change', () => {
    const { revision } = useTimelineStore.getState()
    // b is at 100 already. The step ends before `record`, so neither the stack nor the revision
    // changes.
    move('b', 100)
    expect(stepNames()).toEqual([])
    expect(useTimelineStore.getState().revision).toBe(revision)

    // The inner moves find a step running and join it. Only the group is recorded and marks the
    // project dirty, hence one revision more for two moves; the summary becomes the label.
    HistoryStore.getState().group({ type: 'AGENT_EDIT', payload: { summary: 'Tidy up' } }, () => {
      move('a', 10)
      move('b', 200)
    })
    expect(nextHistoryEntry('undo')).toMatchObject({ type: 'AGENT_EDIT', label: 'Tidy up', origin: 'agent' })
    expect(useTimelineStore.getState()).toMatchObject({ revision: revision + 1, isDirty: true })
    stepEditorHistory('undo')
    expect(spansOnTrack('V1')).toEqual([
      [0, 50],
      [100, 150],
    ])
    expect(stepNames()).toEqual([])
  })

  it('puts everything back after a throw, a caught inner one alone', () => {
    const before = captureEditorSnapshot()
    // Writes to two stores before it throws, so a restore that covers the clips alone would not
    // pass.
    const fail = (name: StepName) =>
      runHistoryCommand(name, () => {
        ItemsStore.getState()._removeItems(['a', 'b'])
        MarkersStore.getState().setInOutPoints(3, 9)
        throw new Error(name)
      })
    expect(() => fail('MOVE_ITEMS')).toThrow('MOVE_ITEMS')
    expect(captureEditorSnapshot()).toEqual(before)
    expect(captureEditorSnapshot().items).toBe(before.items)
    expect(stepNames()).toEqual([])

    runHistoryCommand('MOVE_ITEM', () => {
      _moveItem('a', 20)
      // The inner command puts back its own starting snapshot, taken when a was at 20 already. The
      // error is caught here, so the outer step goes on and keeps that move.
      expect(() => fail('REMOVE_ITEMS')).toThrow('REMOVE_ITEMS')
    })
    expect(stepNames()).toEqual(['MOVE_ITEM'])
    expect(spansOnTrack('V1')).toEqual([
      [20, 70],
      [100, 150],
    ])
  })

  it('keeps 200 steps and forgets what was undone after a new edit', () => {
    // b goes to 201, 202 and so on up to 405, so each round is a real change. The stack keeps the
    // newest 200 and drops the first five.
    for (let from = 1; from <= 205; from++) move('b', 200 + from)
    expect(stepNames()).toHaveLength(200)
    stepEditorHistory('undo')
    move('a', 5)
    expect(nextHistoryEntry('redo')).toBeUndefined()
  })

  it('puts the playhead back, unless it plays', () => {
    const frameAfterUndo = (isPlaying: boolean) => {
      PlaybackStore.setState({ currentFrame: 10, isPlaying })
      // The snapshot of this step holds frame 10. Undo goes back to it from 50, but keeps 50 while
      // the film plays.
      runHistoryCommand('MOVE_ITEM', () => ItemsStore.getState()._moveItem('a', isPlaying ? 70 : 80))
      PlaybackStore.setState({ currentFrame: 50 })
      stepEditorHistory('undo')
      return PlaybackStore.getState().currentFrame
    }
    expect([frameAfterUndo(false), frameAfterUndo(true)]).toEqual([10, 50])
    // The shared hook does not reset playback, so later tests would start with a playing film.
    PlaybackStore.setState({ isPlaying: false })
  })

  it('releases held drags before a step back', () => {
    // Undo releases the held move first, which makes it the newest step. So a goes back to 0 and b
    // stays at 200; without the release, b would have gone back instead.
    holdLiveEdit(() => move('a', 30))
    move('b', 200)
    stepEditorHistory('undo')
    expect(spansOnTrack('V1')).toEqual([
      [0, 50],
      [200, 250],
    ])
  })
})

describe('a long command', () => {
  // The second half reads where the first put b: 200 + 100 places a at 300. It comes out right
  // only if the edit sees its own hidden changes after the pause.
  const moveInTurn = function* () {
    _moveItem('b', 200)
    yield
    _moveItem('a', spansOnTrack('V1')[1]![0] + 100)
    return 'done'
  }
  let now = 0
  // Each reading of the clock is 20 ms after the last, so time seems to pass without waiting.
  // `void` keeps the spy from being returned: Vitest would call a returned function as cleanup.
  beforeEach(() => void vi.spyOn(performance, 'now').mockImplementation(() => (now += 20)))
  afterEach(() => vi.restoreAllMocks())

  it('is one step, of which nobody sees a half', async () => {
    const seen = new Set<string>()
    const stop = ItemsStore.subscribe(() => seen.add(spansOnTrack('V1').join(' ')))
    const { items } = ItemsStore.getState()
    const running = runLongCommand('MOVE_ITEMS', moveInTurn)
    // The edit has been started but not awaited, and the store still shows the very list from
    // before.
    expect(ItemsStore.getState().items).toBe(items)
    await expect(running).resolves.toBe('done')
    stop()
    expect([...seen]).toEqual(['200,250 300,350'])
    expect(stepNames()).toEqual(['MOVE_ITEMS'])
    stepEditorHistory('undo')
    expect(ItemsStore.getState().items).toBe(items)
  })

  it('gives way to what somebody else does meanwhile', async () => {
    const running = runLongCommand('MOVE_ITEMS', moveInTurn)
    // Lands between two slices, when no step is running, so it becomes a step of its own. The long
    // edit then finds the document changed and ends with null, its move of b never shown.
    move('a', 20)
    await expect(running).resolves.toBeNull()
    expect(spansOnTrack('V1')).toEqual([
      [20, 70],
      [100, 150],
    ])
    expect(stepNames()).toEqual(['MOVE_ITEM'])
  })

  it('that must come about follows what somebody else did', async () => {
    // The first attempt gives way as above; the work then starts over in one go, with a at 20, and
    // is recorded after the other step.
    const running = runInTurn('MOVE_ITEMS', moveInTurn)
    move('a', 20)
    await expect(running).resolves.toBe('done')
    expect(spansOnTrack('V1')).toEqual([
      [200, 250],
      [300, 350],
    ])
    expect(stepNames()).toEqual(['MOVE_ITEM', 'MOVE_ITEMS'])
  })
})

it('takes records that were replaced by equal ones for no change, and keeps redo', () => {
  move('b', 200)
  stepEditorHistory('undo')
  const { items } = ItemsStore.getState()
  // The clone has equal values but new objects. The old records are put back before the
  // comparison, so nothing is recorded, and only recording empties the redo stack.
  runHistoryCommand('UPDATE_ITEM', () => ItemsStore.getState().setItems(structuredClone(items)))
  expect(ItemsStore.getState().items).toBe(items)
  expect(nextHistoryEntry('redo')?.type).toBe('MOVE_ITEM')
})

describe('what belongs to a step', () => {
  // A title is enough, as the guard compares plans by identity and not by content.
  const plan = (title: string) => ({ title }) as ProjectPlan

  it('leaves later changes of the plan alone', () => {
    move('b', 200)
    const later = plan('later')
    PlanStore.setState({ plan: later })
    // The step did not touch the plan, so the guard has nothing to compare and the current plan is
    // kept.
    stepEditorHistory('undo')
    expect(PlanStore.getState().plan).toBe(later)
    expect(spansOnTrack('V1')[1]).toEqual([100, 150])
  })

  it('undoes a step of the plan alone, and refuses once the plan has moved on', () => {
    const first = plan('first')
    runHistoryCommand('EDIT_PLAN', () => PlanStore.setState({ plan: first }))
    expect(nextHistoryEntry('undo')?.documentsOnly).toBe(true)
    // Makes no step. Undoing a step of documents alone starts from the current state, so b stays
    // at 300 while the plan goes back.
    _moveItem('b', 300)
    stepEditorHistory('undo')
    expect(PlanStore.getState().plan).toBeNull()
    expect(spansOnTrack('V1')[1]).toEqual([300, 350])

    stepEditorHistory('redo')
    expect(PlanStore.getState().plan).toBe(first)
    // The step expects to find `first`; undoing it now would lose the newer plan.
    PlanStore.setState({ plan: plan('newer') })
    expect(stepEditorHistory('undo')).toBe(false)
  })

  it('opens the timeline of the step first, and refuses in another project', () => {
    move('b', 200)
    const scene = createCompoundClip('Scene', ['a']) as string
    CompositionNavigationStore.getState().enterComposition(scene)
    move('a', 30)
    CompositionNavigationStore.getState().switchToSequence(scene)
    expect(stepEditorHistory('undo')).toBe(true)
    expect(CompositionNavigationStore.getState().activeCompositionId).toBe(scene)
    expect(ItemsStore.getState().itemById.get('a')?.from).toBe(0)

    // This step, making the compound clip, belongs to the main timeline, so that is opened before
    // the clips go back.
    expect(stepEditorHistory('undo')).toBe(true)
    expect(CompositionNavigationStore.getState().activeCompositionId).toBeNull()
    expect(spansOnTrack('V1')).toEqual([
      [0, 50],
      [200, 250],
    ])
    expect([stepEditorHistory('redo'), stepEditorHistory('redo')]).toEqual([true, true])
    expect(CompositionNavigationStore.getState().activeCompositionId).toBe(scene)
    expect(ItemsStore.getState().itemById.get('a')?.from).toBe(30)

    CurrentProjectStore.setState({ currentProject: { id: 'other' } as Project })
    expect(stepEditorHistory('undo')).toBe(false)
  })

  it('holds restored in and out points inside the content', () => {
    // The content ends with b at 150, so the out point of 400 comes back as 150.
    MarkersStore.getState().setInOutPoints(120, 400)
    runHistoryCommand('CLEAR_IN_OUT_POINTS', () => MarkersStore.getState().setInOutPoints(null, null))
    stepEditorHistory('undo')
    expect(MarkersStore.getState()).toMatchObject({ inPoint: 120, outPoint: 150 })
  })

  it('keeps the out point of a composition that is longer than its clips', () => {
    // The composition has no clips, yet its 300 frames set the limit: 400 is cut to 300, and undo
    // does not pull it in further.
    const scene = createCompositeComposition({ durationInFrames: 300 })
    CompositionNavigationStore.getState().enterComposition(scene)
    setOutPoint(400)
    expect(MarkersStore.getState().outPoint).toBe(300)
    clearInOutPoints()
    stepEditorHistory('undo')
    expect(MarkersStore.getState().outPoint).toBe(300)
  })
})

describe('follow-ups', () => {
  const ORDER: FollowUpOrder[] = ['ownership', 'clip-markers', 'group-states', 'caption-clips']
  // A copy, taken before any hook runs, as registering under the same key overwrites the real
  // follow-up.
  const registered = new Map(editFollowUps)
  let calls: string[] = []

  beforeEach(() => {
    calls = []
    for (const order of ORDER) {
      registerEditFollowUp(order, (before, { changed, added }) => {
        // Logs the clip count before the edit and how many clips are changed or added by now. The
        // caption added below raises the second number from 2 to 3 for those that run later.
        calls.push(`${order} ${before.items.length} ${[...changed, ...added].length}`)
        if (order === 'caption-clips') ItemsStore.getState()._addItem(makeClip('caption', 'V1', 300, 310))
      })
    }
    // Vitest runs the returned function after each test. Clearing first also brings back the old
    // order of the map's keys.
    return () => {
      editFollowUps.clear()
      for (const [order, run] of registered) editFollowUps.set(order, run)
    }
  })

  it('run once a step in their order, each on what the earlier ones left', () => {
    HistoryStore.getState().group({ type: 'UNGROUP' }, () => {
      move('a', 10)
      move('b', 200)
    })
    expect(calls).toEqual(['ownership 2 2', 'caption-clips 2 2', 'group-states 2 3', 'clip-markers 2 3'])
    stepEditorHistory('undo')
    expect(ItemsStore.getState().itemById.has('caption')).toBe(false)
  })

  it('leave no step where they take back all that the edit did', () => {
    // Takes the place of the follow-up that adds a caption. It removes the pasted clip again, so
    // the document equals the one before and no step is recorded.
    registerEditFollowUp('caption-clips', (_, { added }) => ItemsStore.getState()._removeItems(added))
    runHistoryCommand('PASTE_ITEMS', () => ItemsStore.getState()._addItem(makeClip('c', 'V1', 300, 310)))
    expect(HistoryStore.getState().undoStack).toEqual([])
  })

  it('leave ownership to the agent after its edits, and the rest to the snapshot after undo', () => {
    HistoryStore.getState().group({ type: 'AGENT_EDIT' }, () => move('a', 10))
    expect(calls.map((call) => call.split(' ')[0])).toEqual(['caption-clips', 'group-states', 'clip-markers'])
    calls = []
    stepEditorHistory('undo')
    expect(calls.map((call) => call.split(' ')[0])).toEqual(['group-states'])
  })
})

// Without an operation the general word is used. The last two types have no summary, so their
// words are looked up by type, among history words first and then hotkey commands.
it.each<[StepName, Record<string, unknown>, string]>([
  ['UPDATE_TRANSFORMS', { operation: 'opacity', count: 1 }, 'Adjust opacity (item)'],
  ['UPDATE_TRANSFORMS', { operation: 'move', count: 2 }, 'Move 2 items'],
  ['UPDATE_TRANSFORMS', { count: 3 }, 'Transform 3 items'],
  ['SPLIT_ITEM', {}, 'Split clip'],
  ['INSERT_FREEZE_FRAME', {}, 'Insert freeze frame'],
])('%s %o reads "%s"', (type, payload, label) => {
  expect(historyLabel(type, payload)).toBe(label)
})
