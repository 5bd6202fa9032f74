/*
 * Copies a graphic and a film clip in one project, pastes them into another and checks what came
 * along. The workspace, both projects and two media files are made once and shared by the tests.
 * Each test has copyFromFirst open the first project and fill the clipboard, then opens the second
 * project and pastes there. A paste with foreign graphics ends after the call has returned, so its
 * results are polled for.
 */
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { notices } from '@/base/notices'
import { ItemsStore } from '@/document/core/items-store'
import { CurrentProjectStore } from '@/document/core/project-store'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import type { TimelineItem } from '@/document/records'
import { importMediaFile } from '@/storage/library/import-media'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { libraryPorts } from '@/storage/ports'
import { readMediaLinks } from '@/storage/workspace/media-links'
import { openTestWorkspace } from '@/storage/workspace/private-folder-fixture'
import { createProject } from '@/storage/workspace/project-list'
import { getProject } from '@/storage/workspace/projects'
import { makeScene } from '@/storage/workspace/scene-fixture'
import { readGraphicSceneRevision, storeGraphicSceneRevision } from '@/storage/workspace/scene-revisions'
import { ClipClipboardStore } from './clip-clipboard'

let media: { film: string; logo: string }

beforeAll(async () => {
  await openTestWorkspace()
  const metadata = { type: 'video', duration: 4, width: 64, height: 36, fps: 30, codec: 'avc' } as const
  // The files hold nothing but their own names as bytes, so fixed metadata stands in for reading
  // them as video.
  libraryPorts.processMedia = async () => ({ metadata })
  for (const id of ['first', 'second']) {
    await createProject({ name: id, description: '', width: 64, height: 36, fps: 30 }, id)
  }
  // Both files go into the first project only; the second can get them just by a paste.
  const store = async (name: string) => (await importMediaFile(new File([name], name), 'first')).id
  media = { film: await store('take.mp4'), logo: await store('logo.mp4') }
})

beforeEach(() => {
  for (const level of ['info', 'warn', 'error'] as const)
    vi.spyOn(console, level).mockImplementation(() => {})
})

afterAll(() => CurrentProjectStore.setState({ currentProject: null }))

async function openProject(id: string, items: TimelineItem[] = []): Promise<void> {
  CurrentProjectStore.setState({ currentProject: await getProject(id) })
  MediaLibraryStore.getState().setCurrentProject(id)
  fillTimeline({ items, tracks: { V1: {} } })
}

/**
 * The asset id becomes the reference asset of the scene, so an id without a medium makes the later
 * import fail.
 */
async function copyFromFirst(assetId: string): Promise<void> {
  const source = makeScene({ assets: [{ name: 'logo.png', assetId }] })
  const picture = { name: 'logo.png', mimeType: 'image/png', bytes: Uint8Array.of(1, 2, 3) }
  const scene = await storeGraphicSceneRevision('first', source, [picture])
  const graphic = {
    ...makeClip('title', 'V2', 0, 40),
    type: 'graphic',
    mediaId: undefined,
    scene,
    values: {},
  }
  await openProject('first', [
    graphic as TimelineItem,
    makeClip('shot', 'V1', 0, 40, { mediaId: media.film }),
  ])
  ClipClipboardStore.getState().copyClips(['title', 'shot'])
}

it('brings the scenes of graphics and all media into the project where they are pasted', async () => {
  await copyFromFirst(media.logo)
  await openProject('second')
  ClipClipboardStore.getState().pasteClips(10)
  await expect.poll(() => ItemsStore.getState().items).toHaveLength(2)
  const title = ItemsStore.getState().items.find((item) => item.type === 'graphic')!
  expect(title.scene).toMatchObject({ projectId: 'second' })
  const { assets } = await readGraphicSceneRevision('second', title.scene)
  expect(assets[0]!.bytes).toEqual(Uint8Array.of(1, 2, 3))
  // The logo is a reference asset and comes before the clips, but the film follows them, so the
  // library can lag behind the timeline.
  await expect
    .poll(() => Object.keys(MediaLibraryStore.getState().mediaById).sort())
    .toEqual([media.film, media.logo].sort())
  expect((await readMediaLinks('second')).map(({ id }) => id)).toContain(media.film)

  // Not polled: the paste must be done when the call returns, which happens only if no graphic on
  // the clipboard belongs to another project any more.
  ClipClipboardStore.getState().pasteClips(100)
  expect(ItemsStore.getState().items).toHaveLength(4)
})

it.each([
  ['its reference asset is gone', 'gone', () => {}],
  [
    'the person edits on meanwhile',
    undefined,
    () => ItemsStore.getState()._addItem(makeClip('new', 'V1', 500, 510)),
  ],
])('pastes nothing and says so when %s', async (_name, assetId, editOn) => {
  const told = vi.spyOn(notices, 'error').mockImplementation(() => '')
  await copyFromFirst(assetId ?? media.logo)
  await openProject('second')
  ClipClipboardStore.getState().pasteClips(10)
  // Runs while the import is still waiting; the added clip gives the store a new items array,
  // which the guard notices.
  editOn()
  // Read after the edit, so that the person's own clip is not taken for a pasted one.
  const { items } = ItemsStore.getState()
  await expect.poll(() => told.mock.calls).toHaveLength(1)
  expect(told.mock.calls[0]![0]).toMatch('The graphic could not be copied.')
  // The very same array, so nothing was written to the items at all.
  expect(ItemsStore.getState().items).toBe(items)
})
