/*
 * Makes a film for a seed, runs random edits on it one after another, and checks the document
 * after each. An edit that enters the history must show no faults, undo and redo exactly, and
 * survive saving and loading; one that doesn't must leave the document as it was. The first edit
 * with faults ends its film, and the seed and the latest edits are reported.
 */
import { beforeAll, expect, it, vi } from 'vitest'
import { loadExpressionEngine } from '@/animation/drivers/expressions'
import { seededRandom } from '@/base/seeded-random'
import { nextHistoryEntry, stepEditorHistory } from '@/document/core/history'
import { CurrentProjectStore } from '@/document/core/project-store'
import { captureEditorSnapshot } from '@/document/core/snapshots'
import { useTimelineStore } from '@/document/core/timeline-store'
import { CURRENT_SCHEMA_VERSION } from '@/document/load/migrations'
import { loadProjectDocument } from '@/document/load/read-project'
import { assembleProjectDocument } from '@/document/load/save-timeline'
import { projectStorageForm, serializeTimeline } from '@/document/load/storage-form'
import type { EditorSnapshot, Project } from '@/document/records'
import { ClipClipboardStore } from '@/ui/timeline/clips/clip-clipboard'
import { wireEdits } from '../wire-edits'
import { type Edit, planEdit } from './edits'
import { findFaults, lags, type Moment, rememberLags, takeMoment } from './faults'
import { below, makeFilm, moveFilmIntoComposition, openAnotherTimeline, setSeed, store } from './film'
import { makeInterviews } from './interviews'
import { findStepFaults } from './step-faults'
import { planTimeEdit } from './time-edits'

/** A failure names its seed: EDIT_SEED repeats it, EDIT_FILMS, EDIT_COUNT and EDIT_SCENES search further. */
const FILMS = Number(process.env.EDIT_FILMS ?? 40)
const EDITS = Number(process.env.EDIT_COUNT ?? 60)
const FIRST_SEED = Number(process.env.EDIT_SEED ?? 1)

beforeAll(async () => {
  wireEdits()
  await loadExpressionEngine()
})

/**
 * Leaves out scroll position, playhead and snapping, so undo and redo aren't held to them.
 */
function documentOf({ scrollPosition, currentFrame, snapEnabled, ...document }: EditorSnapshot) {
  return document
}

function faultsOfStorage(): string[] {
  const project = CurrentProjectStore.getState().currentProject!
  const timeline = serializeTimeline(assembleProjectDocument())
  const record = { ...project, schemaVersion: CURRENT_SCHEMA_VERSION, timeline } as Project
  // The trip through JSON gives the loader plain data, as from a file: undefined fields are gone
  // and no object is shared with the open document. A warning from the loader counts as a fault.
  const { project: loaded, warnings } = loadProjectDocument(
    JSON.parse(JSON.stringify(projectStorageForm(record))),
  )
  const wanted = JSON.parse(JSON.stringify(projectStorageForm(record).timeline))
  const faults = warnings.map(({ message }) => `loading repairs: ${message}`)
  return [...faults, ...differences(wanted, JSON.parse(JSON.stringify(loaded.timeline)), 'timeline')]
}

/** Where two documents differ; an empty list is as good as none. */
function differences(was: unknown, is: unknown, path: string): string[] {
  if (Object.is(was, is)) return []
  if (was && is && typeof was === 'object' && typeof is === 'object') {
    const keys = new Set([...Object.keys(was), ...Object.keys(is)])
    return [...keys].flatMap((key) => {
      const [a, b] = [was, is].map((record) => (record as Record<string, unknown>)[key])
      return differences(a, b, `${path}.${key}`)
    })
  }
  // A missing field and an empty list count as equal, but null, 0 or an empty string against a
  // missing field is a difference.
  const isEmpty = (value: unknown) => value === undefined || (Array.isArray(value) && value.length === 0)
  return isEmpty(was) && isEmpty(is)
    ? []
    : [`${path} went from ${JSON.stringify(was)} to ${JSON.stringify(is)}`]
}

interface Play {
  make(seed: number): void
  plan(): Edit
  faultsOf(edit: Edit, before: Moment, after: Moment): string[]
}

async function editFilm(seed: number, { make, plan, faultsOf }: Play): Promise<string[]> {
  setSeed(seed)
  // Ids have a generator of their own, so the number of ids an edit takes doesn't shift the draws
  // that choose the following edits.
  const ids = seededRandom(seed + 1e6)
  const newUuid = () =>
    `id-${Math.floor(ids() * 2 ** 32).toString(36)}` as `${string}-${string}-${string}-${string}-${string}`
  vi.spyOn(crypto, 'randomUUID').mockImplementation(newUuid)
  ClipClipboardStore.setState({ itemsClipboard: null })
  make(seed)
  useTimelineStore.getState().setLinkedSelectionEnabled(seed % 5 !== 0)
  lags.clear()
  const log: string[] = []
  for (let count = 0; count < EDITS; count++) {
    if (store().items.length === 0) return []
    const before = takeMoment()
    // A deep copy, so a later change made in place to the snapshot can't slip into the state that
    // undo is compared with.
    const copy = structuredClone(documentOf(before.snapshot))
    // The entry on top of the history before the edit. If it is still there afterwards, the edit
    // counts as refused.
    const step = nextHistoryEntry('undo')
    const edit = plan()
    let faults: string[] = []
    try {
      await edit.run()
      const after = takeMoment()
      const isDone = nextHistoryEntry('undo') !== step
      log.push(`${isDone ? '' : '(refused) '}${edit.name}`)
      faults = isDone ? faultsOf(edit, before, after) : []
      if (isDone) {
        // Comes after `faultsOf`, so the edit is judged by the lags of earlier ones alone.
        rememberLags(after.snapshot)
        const done = structuredClone(documentOf(after.snapshot))
        stepEditorHistory('undo')
        expect(documentOf(captureEditorSnapshot()), 'undone').toEqual(copy)
        stepEditorHistory('redo')
        expect(documentOf(captureEditorSnapshot()), 'redone').toEqual(done)
        // Storage is tested after the redo, since it reads the open document, which has to be in
        // its edited state again.
        faults.push(...faultsOfStorage())
      } else expect(documentOf(captureEditorSnapshot()), 'refused').toEqual(copy)
    } catch (error) {
      faults.push(String((error as Error).stack).slice(0, 1500))
    }
    if (faults.length > 0)
      return [`seed ${seed}, edit ${count}: ${edit.name}`, ...faults, `after: ${log.slice(-8).join(' | ')}`]
    // About one edit in twelve is taken back, so the next one starts from a history that still
    // holds a redo.
    if (below(12) === 0) stepEditorHistory('undo')
    if (below(12) === 0) openAnotherTimeline()
  }
  return []
}

const anyEdit: Play = {
  make(seed) {
    // Every third seed edits the film from inside a composition.
    makeFilm()
    if (seed % 3 === 0) moveFilmIntoComposition()
  },
  plan: planEdit,
  faultsOf: findFaults,
}

/** What changes the time of a film keeps it in step. */
const timeEdit: Play = {
  make: makeInterviews,
  plan: planTimeEdit,
  faultsOf: (edit, before, after) => [
    ...findFaults(edit, before, after),
    ...findStepFaults(edit, before.snapshot, after.snapshot),
  ],
}

it.each([
  ['edits break nothing', anyEdit],
  ['edits of time keep the film in step', timeEdit],
])('thousands of random %s', { timeout: 180_000 }, async (_, play) => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const broken: string[] = []
  for (let seed = FIRST_SEED; seed < FIRST_SEED + FILMS; seed++) {
    const faults = await editFilm(seed, play)
    if (faults.length > 0) broken.push(faults.join('\n  '))
  }
  // Faults of all seeds are gathered first, so one run names every film that broke.
  expect(broken.join('\n\n')).toBe('')
})
