/*
 * Runs loading and saving against an in-memory workspace, a map of JSON strings that stands behind
 * the faked `documentPorts`. A test usually opens a record, changes the stores or the stored
 * string, saves or loads, and then compares the map with the stores. The stores and the module
 * state of the code under test live on between tests; `beforeEach` renews only the map, the media
 * and the fakes, so a test has to open its project before it relies on what the stores hold.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { updateProjectMetadata } from '../compositions/canvas-and-controls'
import { createCompoundClip } from '../compositions/compound-clips'
import { HistoryStore, stepEditorHistory } from '../core/history'
import { updateItem } from '../core/item-commands'
import { ItemsStore } from '../core/items-store'
import { CompositionNavigationStore } from '../core/navigation-store'
import { PlanStore } from '../core/plan-store'
import { CurrentProjectStore } from '../core/project-store'
import { makeClip, makeCrossfade } from '../core/timeline-fixture'
import { useTimelineStore } from '../core/timeline-store'
import type { Project, StoredTimeline, Track } from '../records'
import { findMissingMedia, loadProjectIntoStores, loadTimeline } from './load-project'
import { documentPorts, type ProjectMedia } from './ports'
import { nextVersion } from './project-versions'
import {
  assembleProjectDocument,
  catchUpCover,
  pendingSaveOf,
  saveTimeline,
  takeOutsideEdits,
} from './save-timeline'

/**
 * A shallow copy taken before any fake is laid over the shared object; `afterEach` copies it back.
 */
const ports = { ...documentPorts }
const track = (id: string, order: number, kind = 'video') => ({ id, name: id, kind, order })
const film: ProjectMedia = { id: 'media', fileName: 'film.mp4', mimeType: 'video/mp4' }

/** The workspace: what is written is what is read, as JSON. */
let files: Map<string, string>
/**
 * The fake library reads this variable at each call, so a test can swap the list before it opens a
 * project.
 */
let media: ProjectMedia[]

/**
 * Going through JSON cuts the link to live objects, so a later change in a store can not leak into
 * the file.
 */
function store<Stored extends { id: string }>(project: Stored): void {
  files.set(project.id, JSON.stringify(project))
}

/**
 * Parses anew at each call, so two results never share objects. It throws for an id that has no
 * file.
 */
function stored(id = 'p'): Project {
  return JSON.parse(files.get(id)!)
}

/**
 * `fields` is spread last and replaces whole values: passing `metadata` drops every default shown
 * here, which the test of an old version uses to leave out `fps`.
 */
function projectRecord(timeline?: object, fields: object = {}): Project {
  const metadata = { width: 1920, height: 1080, fps: 30, colorBlending: 'linear', textParentScale: 'scale' }
  return {
    id: 'p',
    name: 'Project',
    description: '',
    createdAt: 1,
    updatedAt: 1,
    duration: 0,
    schemaVersion: 63,
    metadata,
    ...(timeline && { timeline }),
    ...fields,
  } as Project
}

/**
 * `loadTimeline` rejects unless the open project has the id it is asked for, so the record has to
 * be the current one before the call.
 */
async function open(record: Project): Promise<void> {
  store(record)
  CurrentProjectStore.setState({ currentProject: record })
  await loadTimeline(record.id)
}

beforeEach(() => {
  files = new Map()
  media = [film]
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  vi.spyOn(console, 'error').mockImplementation(() => {})
  // The object itself is changed, not replaced, because the modules under test hold a reference to
  // the same one.
  Object.assign(documentPorts, {
    getProject: async (id: string) => (files.has(id) ? stored(id) : null),
    async updateProject(
      id: string,
      change: (project: Project) => Promise<Partial<Project>>,
      options?: { assertCurrent?(): void },
    ) {
      if (!files.has(id)) throw new Error(`Project not found: ${id}`)
      const patch = await change(stored(id))
      // Checked after the change is worked out and before the write, so a throw here leaves the
      // file untouched.
      options?.assertCurrent?.()
      // The file is read a second time because `change` is awaited: what was written meanwhile
      // survives, except under the keys of the patch.
      const changed = { ...stored(id), ...patch }
      store({ ...changed, ...nextVersion(changed) })
      return stored(id)
    },
    async copyProjectRecord(record: Project, name: string) {
      // The name serves as the id too, so a kept copy is found with `stored('Project (other
      // changes)')`.
      store({ ...record, id: name, name })
      return stored(name)
    },
    getMediaForProject: async () => media,
    drawCover: async () => new Blob(['picture']),
    saveProjectCover: async (id: string) => `project:${id}:cover`,
  })
})

afterEach(() => {
  // Tests replace ports by plain assignment, which `restoreAllMocks` knows nothing of.
  Object.assign(documentPorts, ports)
  vi.restoreAllMocks()
})

/**
 * Clips "a" and "b" meet at frame 50 under a crossfade, and there is a keyframe, an expression, a
 * marker and an in point, so a round trip that loses one of these kinds shows up.
 */
const timeline = {
  tracks: [track('V1', 0), track('A1', 1, 'audio')],
  items: [makeClip('a', 'V1', 0, 50), makeClip('b', 'V1', 50, 100), makeClip('s', 'A1', 0, 50)],
  transitions: [makeCrossfade('a', 'b', 8)],
  keyframes: [
    {
      itemId: 'a',
      properties: [
        { property: 'opacity', keyframes: [{ id: 'k', frame: 3, value: 0.5, easing: 'ease-in' }] },
      ],
      expressions: [{ type: 'expression', targetProperty: 'rotation', source: 'time * 10', enabled: true }],
    },
  ],
  markers: [{ id: 'm', frame: 10, color: '#ff0000' }],
  inPoint: 0,
  shaders: [],
  currentFrame: 12,
}

describe('a saved project', () => {
  it('loads back the same, compositions too, and saves the same again', async () => {
    await open(projectRecord(timeline))
    // Moves "b" into a composition, so the round trip covers a nested timeline as well as the main
    // one.
    createCompoundClip('Scene', ['b'])
    await saveTimeline('p')
    const first = stored()
    const document = assembleProjectDocument()
    await open(first)
    // The expected side goes through JSON as well, since the reopened document has been through
    // the file.
    expect(assembleProjectDocument()).toEqual(JSON.parse(JSON.stringify(document)))
    await saveTimeline('p')
    expect(stored().timeline).toEqual(first.timeline)
    expect(useTimelineStore.getState().isDirty).toBe(false)
    // The cover may arrive after the save has resolved, hence the polling.
    await vi.waitFor(() => expect(stored().thumbnailId).toBe('project:p:cover'))
  })

  it('is the same whether its main timeline is open or held', async () => {
    await open(projectRecord(timeline))
    const id = createCompoundClip('Scene', ['b']) as string
    // Taken while the main timeline is in the stores, to compare with the held one after
    // `enterComposition` has put the composition there.
    const { rootTimeline } = assembleProjectDocument()
    CompositionNavigationStore.getState().enterComposition(id)
    // Reaches "b" inside the composition, because the items store now holds the composition's
    // clips.
    ItemsStore.getState()._updateItem('b', { label: 'Changed inside' })
    const held = assembleProjectDocument()
    expect(held.rootTimeline).toEqual(rootTimeline)
    expect(held.isRootTimelineLive).toBe(false)
    expect(held.compositions[0]?.items[0]?.label).toBe('Changed inside')
  })

  it('of an older version is lifted once and stays lifted', async () => {
    // The metadata lacks `fps`, `colorBlending` and `textParentScale`. The values expected below,
    // "srgb" and "reflow", differ from those of `projectRecord`, so they can only come from the
    // lifting.
    await open(projectRecord(timeline, { schemaVersion: 12, metadata: { width: 1080, height: 1080 } }))
    expect(useTimelineStore.getState().isDirty).toBe(true)
    await saveTimeline('p')
    expect(stored()).toMatchObject({
      schemaVersion: 63,
      metadata: { fps: 30, colorBlending: 'srgb', textParentScale: 'reflow' },
    })
    // The file now says version 63, so nothing is left to lift and the load ends clean.
    await open(stored())
    expect(useTimelineStore.getState().isDirty).toBe(false)
  })

  it.each(['transparent', '#30609080'])('keeps its canvas of %s', async (backgroundColor) => {
    const { metadata } = projectRecord()
    await loadProjectIntoStores(projectRecord(timeline, { metadata: { ...metadata, backgroundColor } }))
    expect(CurrentProjectStore.getState().currentProject?.metadata.backgroundColor).toBe(backgroundColor)
  })

  it('of a newer version is neither opened nor overwritten', async () => {
    await open(projectRecord(timeline))
    const newer = projectRecord({ future: true }, { schemaVersion: 64 })
    // Only the file becomes newer; the editor still holds the older project. The save therefore
    // has to look at the file and not just at what it loaded.
    store(newer)
    await expect(loadTimeline('p')).rejects.toThrow('saved by a newer version of Studio')
    await expect(loadProjectIntoStores(newer)).rejects.toThrow('saved by a newer version of Studio')
    await expect(saveTimeline('p')).rejects.toThrow('saved by a newer version of Studio')
    expect(stored()).toEqual(newer)
  })

  it('keeps a plan that its schema refuses, through edits and undo', async () => {
    // The plan store stays null, yet the raw plan has to come back in the next save. The edit in
    // between makes that save write a changed document.
    const plan = { title: 'Kept', stray: 1 }
    await open(projectRecord({ ...timeline, plan }))
    expect(PlanStore.getState().plan).toBeNull()
    updateItem('a', { label: 'Renamed' })
    await saveTimeline('p')
    expect(stored().timeline?.plan).toEqual(plan)
  })

  it('that is damaged opens with its repairs told', async () => {
    // "b" starts at 20 while "a" runs to 50, so it moves to 50. The entry with nothing but an id
    // and the null are dropped.
    const items = [makeClip('a', 'V1', 0, 50), makeClip('b', 'V1', 20, 60), { id: 'ruined' }, null]
    await open(projectRecord({ tracks: [track('V1', 0)], items }))
    expect(ItemsStore.getState().items.map(({ id, from }) => [id, from])).toEqual([
      ['a', 0],
      ['b', 50],
    ])
    // The messages reach the console as an array within the arguments; `join` turns that inner
    // array into text too.
    expect(vi.mocked(console.warn).mock.calls.flat().join()).toContain('"b" was shifted to frame 50')
    // Repairs must not become a step that undo could take back.
    expect(HistoryStore.getState().undoStack).toEqual([])
  })
})

describe('a save', () => {
  it('is refused for a project that is not loaded', async () => {
    await open(projectRecord(timeline))
    // "other" has a file, so the refusal comes from its not being loaded and not from its being
    // absent. Next it is the other way round: "p" is loaded but its file is gone.
    store({ ...projectRecord(), id: 'other' })
    await expect(saveTimeline('other')).rejects.toThrow('not loaded in this editor')
    files.delete('p')
    await expect(saveTimeline('p')).rejects.toThrow('Project not found: p')
  })

  it('leaves the document dirty when it fails or when an edit came meanwhile', async () => {
    await open(projectRecord(timeline))
    updateItem('a', { label: 'One' })
    const refuse = () => {
      throw new Error('Closed')
    }
    // The refused save must leave the edit unsaved, so the next call still has "One" to write.
    await expect(saveTimeline('p', { assertCommit: refuse })).rejects.toThrow('Closed')
    // Not awaited: the second edit comes as soon as the call returns. The file must hold "One", so
    // the save has to take its document before its first wait, and the flag has to stay set for
    // "Two".
    const saving = saveTimeline('p')
    updateItem('a', { label: 'Two' })
    await saving
    expect(stored().timeline?.items[0]?.label).toBe('One')
    expect(useTimelineStore.getState().isDirty).toBe(true)
  })

  it('succeeds without its cover', async () => {
    await open(projectRecord(timeline))
    // A failed drawing must not make the save reject.
    documentPorts.drawCover = async () => {
      throw new Error('No GPU')
    }
    await saveTimeline('p')
    // A fresh mock, so the check below counts only calls from the second save.
    documentPorts.drawCover = vi.fn()
    await saveTimeline('p', { skipThumbnail: true })
    expect(documentPorts.drawCover).not.toHaveBeenCalled()
    expect(stored().thumbnailId).toBeUndefined()
  })

  it('gets its cover later where saves left it behind', async () => {
    await open(projectRecord(timeline))
    await saveTimeline('p', { skipThumbnail: true })
    // The spy still calls the fake, so covers are really stored while the calls are counted.
    const draw = vi.spyOn(documentPorts, 'drawCover')
    await catchUpCover('p')
    expect(stored().thumbnailId).toBe('project:p:cover')
    // The cover is up to date here, so the count stays at 1. The save after it leaves the cover
    // behind again even without an edit, and the count goes to 2.
    await catchUpCover('p')
    expect(draw).toHaveBeenCalledTimes(1)
    await saveTimeline('p', { skipThumbnail: true })
    await catchUpCover('p')
    expect(draw).toHaveBeenCalledTimes(2)
  })

  it('gets the picture that was taken as it was left, though another film opens and its save ends later', async () => {
    await open(projectRecord(timeline))
    updateItem('a', { label: 'First edit' })
    const saving = saveTimeline('p', { skipThumbnail: true })
    // Does nothing until `drawCover` runs and puts its resolver here. If drawing began only after
    // `take` is called, the picture would never arrive.
    let take = (_: Blob) => {}
    documentPorts.drawCover = () => new Promise((resolve) => (take = resolve))
    const covered = catchUpCover('p')
    await saving
    // Opening the next project calls `abortCovers` while the first picture is still being drawn;
    // that cover must still reach "p" and not "next".
    await open(projectRecord(timeline, { id: 'next' }))
    take(new Blob(['picture']))
    await covered
    expect(stored().thumbnailId).toBe('project:p:cover')
    expect(stored().timeline?.items[0]?.label).toBe('First edit')
    expect(stored('next').thumbnailId).toBeUndefined()
  })
})

describe('a load', () => {
  it('waits for the pending save and is shared by whoever asks again', async () => {
    await open(projectRecord(timeline))
    updateItem('a', { label: 'Saved' })
    const order: string[] = []
    const saving = saveTimeline('p').then(() => order.push('saved'))
    const first = loadTimeline('p')
    // Compares the promise itself: the second request has to join the running load instead of
    // starting another.
    expect(loadTimeline('p')).toBe(first)
    // Neither is awaited before the other, so the order recorded comes from the load waiting for
    // the pending save.
    await Promise.all([saving, first.then(() => order.push('loaded'))])
    expect(order).toEqual(['saved', 'loaded'])
    expect(ItemsStore.getState().itemById.get('a')?.label).toBe('Saved')
  })

  it('stops when another project opens meanwhile', async () => {
    await open(projectRecord(timeline))
    const loading = loadTimeline('p')
    // Runs before the load gets past its first wait, so its next check finds another record open
    // and throws.
    CurrentProjectStore.setState({ currentProject: { ...projectRecord(), id: 'other' } })
    await expect(loading).rejects.toThrow(expect.objectContaining({ name: 'AbortError' }))
    // This request is refused before it starts anything; it arrives as a rejection and not as a
    // synchronous throw.
    await expect(loadTimeline('p')).rejects.toThrow('Project or session changed while loading')
    expect(useTimelineStore.getState().isTimelineLoading).toBe(false)
  })

  it('gives sounding videos their clips, once, and drops surplus audio tracks', async () => {
    // A codec is what makes the library's film count as having sound.
    media = [{ ...film, audioCodec: 'aac' }]
    const muted = makeClip('muted', 'V1', 60, 90, { embeddedAudioMuted: true })
    const tracks = [track('V1', 0), ...[1, 2, 3].map((number) => track(`A${number}`, number, 'audio'))]
    await open(projectRecord({ tracks, items: [makeClip('a', 'V1', 0, 50), muted] }))
    const ids = () => ItemsStore.getState().items.map((item) => item.id)
    const before = ids()
    // "a", "muted" and one new sound clip for "a"; the muted video gets none.
    expect(before).toHaveLength(3)
    // The new clip uses A1, so the last number in use is 1 and the empty A2 and A3 go.
    expect(ItemsStore.getState().tracks.map(({ id }) => id)).toEqual(['V1', 'A1'])
    await saveTimeline('p')
    await loadTimeline('p')
    // Same ids after a save and a load: the clip made the first time is found again and not
    // doubled.
    expect(ids()).toEqual(before)
  })

  it('plays replacement sound from the library and nothing else', async () => {
    media = [film, { ...film, id: 'voice' }]
    documentPorts.resolveMediaUrl = async (id) => `blob:${id}`
    documentPorts.getMediaIdByUrl = (url) => /^blob:(.+)/.exec(url)?.[1]
    // Three kinds of source: a path that names "voice" in the library, an address outside it, and
    // a medium that the library lacks. Only the first is turned into a playable URL.
    const items = ['media/voice/source.m4a', 'https://elsewhere.example/spy.mp3', 'media:gone'].map(
      (audioSrc, at) => makeClip(`c${at}`, 'V1', at * 10, at * 10 + 10, { audioSrc }),
    )
    await open(projectRecord({ tracks: [track('V1', 0)], items }))
    expect(ItemsStore.getState().items.map((item) => item.audioSrc)).toEqual([
      'blob:voice',
      undefined,
      undefined,
    ])
    expect(vi.mocked(console.warn).mock.calls.flat().join()).toMatch(/"c1" is not.*"c2" is not/)
  })
})

it('names media that the library lacks once for linked clips', async () => {
  // The sound clip comes first in the list, but the entry must name the picture. The empty label
  // gives "Unknown".
  const pair = { linkedGroupId: 'pair', mediaId: 'gone', label: '' }
  const items = [
    makeClip('sound', 'A1', 0, 10, pair),
    makeClip('picture', 'V1', 0, 10, pair),
    makeClip('there', 'V1', 10, 20),
  ]
  expect(await findMissingMedia(items, 'p')).toEqual([
    { itemId: 'picture', mediaId: 'gone', itemType: 'video', fileName: 'Unknown', trackId: 'V1' },
  ])
})

describe('the steps of a project', () => {
  const steps = () => HistoryStore.getState().undoStack.length
  const label = () => ItemsStore.getState().itemById.get('a')?.label

  it('are there when it opens again as it was left, and gone when it has changed', async () => {
    await open(projectRecord(timeline))
    updateItem('a', { label: 'Renamed', src: 'blob:old' })
    await saveTimeline('p', { skipThumbnail: true })
    // Opening another project puts the steps of "p" aside and starts with none.
    await open({ ...projectRecord(timeline), id: 'other' })
    expect(steps()).toBe(0)
    await open(stored())
    expect(steps()).toBe(1)
    expect([stepEditorHistory('undo'), label()]).toEqual([true, 'a'])
    expect([stepEditorHistory('redo'), label()]).toEqual([true, 'Renamed'])
    // Blob URLs die with their session, so the kept steps must not bring the old one back on redo.
    expect(ItemsStore.getState().itemById.get('a')).not.toHaveProperty('src')

    await saveTimeline('p', { skipThumbnail: true })
    await open({ ...projectRecord(timeline), id: 'other' })
    // The record keeps its version list and only loses its markers. That alone has to count as
    // changed, or undo would run on a timeline that the steps do not fit.
    await open({ ...stored(), timeline: projectRecord({ ...timeline, markers: [] }).timeline })
    expect(steps()).toBe(0)
  })
})

describe('a project that another program writes while it is open', () => {
  const outside = makeClip('outside', 'V1', 200, 50)
  const items = (project = stored()) =>
    project.timeline!.items.map(({ id, label, from }) => [id, label, from])

  /** As the command line does: reads the file, changes it and writes it back. */
  function editOutside(change: (timeline: StoredTimeline) => Partial<StoredTimeline>): void {
    // Leaves `versions` and `updatedAt` as they were, unlike the fake `updateProject`, so the
    // change has to be recognized by content.
    const project = stored()
    store({ ...project, timeline: { ...project.timeline!, ...change(project.timeline!) } })
  }
  const addClip = () => editOutside(({ items }) => ({ items: [...items, outside] }))

  // Runs after the outer `beforeEach`. The save gives both sides a common state from which their
  // edits can be told apart.
  beforeEach(async () => {
    await open(projectRecord(timeline))
    await saveTimeline('p', { skipThumbnail: true })
  })

  it('holds the edits of both after the next save, in the file and in the editor', async () => {
    updateItem('a', { label: 'Mine', src: 'blob:film' })
    addClip()
    editOutside(({ items }) => ({
      items: items.map((item) => (item.id === 'b' ? { ...item, from: 60 } : item)),
    }))
    await saveTimeline('p', { skipThumbnail: true })
    // Both lists are sorted before comparing, so the order of merged clips is not part of the
    // promise.
    const both = [
      ['a', 'Mine', 0],
      ['b', 'b', 60],
      ['outside', 'outside', 200],
      ['s', 's', 0],
    ]
    expect(items().sort()).toEqual(both)
    expect(
      ItemsStore.getState()
        .items.map(({ id, label, from }) => [id, label, from])
        .sort(),
    ).toEqual(both)
    expect(useTimelineStore.getState().isDirty).toBe(false)
    // The URL belongs to the session and has to survive the merge in the editor.
    expect(ItemsStore.getState().itemById.get('a')?.src).toBe('blob:film')

    // What came from outside is a step of its own: undo removes the added clip and leaves the
    // user's earlier label.
    stepEditorHistory('undo')
    expect(ItemsStore.getState().items.map(({ id }) => id)).toEqual(['a', 'b', 's'])
    expect(ItemsStore.getState().itemById.get('a')?.label).toBe('Mine')
  })

  it('keeps the other version where both changed the same', async () => {
    updateItem('a', { label: 'Mine' })
    // Only "a" is in conflict, as both sides changed its label. "b" was changed outside alone, so
    // that label is merged in, while the full outside version is kept as a copy.
    editOutside(({ items }) => ({ items: items.map((item) => ({ ...item, label: 'Theirs' })) }))
    await saveTimeline('p', { skipThumbnail: true })
    expect(items()[0]).toEqual(['a', 'Mine', 0])
    expect(items()[1]).toEqual(['b', 'Theirs', 50])
    expect(items(stored('Project (other changes)'))[0]).toEqual(['a', 'Theirs', 0])
  })

  it('takes automatic names of tracks for no conflict, and numbers them afterwards', async () => {
    // Each side renames V1 differently and adds a track called "V2", as automatic numbering would.
    // Taken as ordinary edits these would conflict and leave a copy, but the only file at the end
    // is "p".
    const addTrack = (name: string, id: string) => (tracks: readonly Track[]) => [
      ...tracks.map((each) => (each.id === 'V1' ? { ...each, name } : each)),
      { ...track(id, -1), name: 'V2' } as Track,
    ]
    const { setTracks, tracks } = ItemsStore.getState()
    setTracks(addTrack('V3', 'mine')(tracks))
    editOutside((timeline) => ({ tracks: addTrack('V4', 'theirs')(timeline.tracks) }))
    await saveTimeline('p', { skipThumbnail: true })
    const names = stored().timeline!.tracks.map(({ id, name }) => [id, name])
    expect(Object.fromEntries(names)).toEqual({ V1: 'V1', A1: 'A1', mine: 'V2', theirs: 'V3' })
    expect([...files.keys()]).toEqual(['p'])
  })

  it('loses nothing to an older copy, which is kept, nor to what was made of one elsewhere', async () => {
    const older = stored()
    updateItem('a', { label: 'Mine' })
    await saveTimeline('p', { skipThumbnail: true })
    // The file falls back to the state before "Mine". The editor must not follow it, so it turns
    // dirty and the next save writes "Mine" again.
    store(older)
    expect(await takeOutsideEdits('p')).toBe(true)
    expect(useTimelineStore.getState().isDirty).toBe(true)
    await saveTimeline('p', { skipThumbnail: true })
    expect(items()[0]).toEqual(['a', 'Mine', 0])
    expect(items(stored('Project (other changes)'))[0]).toEqual(['a', 'a', 0])

    const clockBehind = 5
    // A version made elsewhere from the older copy, with a clock that runs behind: its descent has
    // to be read from `versions`, as `updatedAt` would make it look oldest. Its label "a" is
    // merely the old one, so "Mine" stands and no second copy is made.
    store({ ...older, updatedAt: clockBehind, versions: ['elsewhere', ...older.versions!] })
    addClip()
    await takeOutsideEdits('p')
    await saveTimeline('p', { skipThumbnail: true })
    expect(items().map(([id, label]) => [id, label])).toEqual([
      ['a', 'Mine'],
      ['b', 'b'],
      ['s', 's'],
      ['outside', 'outside'],
    ])
    expect(ItemsStore.getState().itemById.get('outside')?.from).toBe(200)
    expect(files.size).toBe(2)
  })

  it('shows the edits at once while it has none of its own, also beneath an open composition', async () => {
    const scene = createCompoundClip('Scene', ['b']) as string
    CompositionNavigationStore.getState().enterComposition(scene)
    await saveTimeline('p', { skipThumbnail: true })
    // The file still equals the last save, so there is nothing to take.
    expect(await takeOutsideEdits('p')).toBe(false)
    addClip()
    const before = files.get('p')
    expect(await takeOutsideEdits('p')).toBe(true)
    // What was taken a moment ago is known by now and must not count as new again.
    expect(await takeOutsideEdits('p')).toBe(false)
    // The stores still show the composition, so the added clip only appears after leaving to the
    // main timeline.
    expect(ItemsStore.getState().items.map(({ id }) => id)).toEqual(['b'])
    CompositionNavigationStore.getState().leaveTo(0)
    expect(ItemsStore.getState().itemById.get('outside')?.from).toBe(200)
    expect(useTimelineStore.getState().isDirty).toBe(false)
    // Taking edits in only reads; the file stays the same to the letter.
    expect(files.get('p')).toBe(before)
  })

  it('is none where the window itself takes back settings while they are being saved', async () => {
    updateProjectMetadata({ width: 1000 })
    await saveTimeline('p', { skipThumbnail: true })
    const { updateProject } = documentPorts
    documentPorts.updateProject = async (...request) => {
      // Puts the plain fake back first, so only this one save is interrupted.
      documentPorts.updateProject = updateProject
      const written = await updateProject(...request)
      // The width goes from 1080 back to 1000 after the write but before the save has ended. The
      // file and the editor now differ through the window's own doing, which must not be kept as
      // another program's version.
      stepEditorHistory('undo')
      await new Promise((resolve) => setTimeout(resolve))
      return written
    }
    updateProjectMetadata({ width: 1080 })
    await saveTimeline('p', { skipThumbnail: true })
    updateProjectMetadata({ width: 1280 })
    await saveTimeline('p', { skipThumbnail: true })
    expect([...files.keys()]).toEqual(['p'])
  })

  it('keeps them when the next save was asked for before the first had found them', async () => {
    updateItem('a', { label: 'Mine' })
    addClip()
    // The second save is asked for before the first has met the added clip. Writing a document
    // taken before the merge would delete that clip from the file.
    await Promise.all([saveTimeline('p'), saveTimeline('p')])
    expect(items().map(([id]) => id)).toContain('outside')
    expect(ItemsStore.getState().itemById.has('outside')).toBe(true)
  })

  it('counts as unsaved once its file can not be read any more', async () => {
    documentPorts.getProject = () => Promise.reject(new Error('damaged'))
    await expect(takeOutsideEdits('p')).rejects.toThrow('damaged')
    // The project was clean after `beforeEach`, so the flag comes from the failed read alone.
    expect(useTimelineStore.getState().isDirty).toBe(true)
  })

  it('stays as it is when it was saved while its file was being read', async () => {
    const { getProject } = documentPorts
    documentPorts.getProject = async (id) => {
      // Reads first and saves afterwards, so the record returned is already outdated. Taking it
      // for an outside edit would undo "Mine".
      const read = await getProject(id)
      updateItem('a', { label: 'Mine' })
      await saveTimeline('p', { skipThumbnail: true })
      await pendingSaveOf('p')
      return read
    }
    expect(await takeOutsideEdits('p')).toBe(false)
    expect(ItemsStore.getState().itemById.get('a')?.label).toBe('Mine')
  })
})
