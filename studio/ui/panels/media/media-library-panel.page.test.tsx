/*
 * Drives the media library in a real browser page: files are written to a test folder, offered
 * through a replaced system dialog or handed to the store, and the outcome is read both from the
 * page and from the stores. The workspace and the replaced media processing are set up once for
 * the whole run, while the project, the timeline and the mounted panel are new for each test. The
 * stores live outside React and outlast a test, so the hooks reset what would otherwise reach into
 * the next one.
 */
import { BufferTarget, MkvOutputFormat, Output, TextSubtitleSource } from 'mediabunny'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeAll, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { installNoticePresenter, type Notice } from '@/base/notices'
import { allCompositions } from '@/document/compositions/compositions'
import { createCompoundClip } from '@/document/compositions/compound-clips'
import { AssetOrganizationStore } from '@/document/core/asset-organization-store'
import { stepEditorHistory } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { PlaybackStore } from '@/document/core/playback-store'
import { fillTimeline, makeClip, spansOnTrack } from '@/document/core/timeline-fixture'
import { currentMediaDragPayload } from '@/editing/interaction/media-drag'
import { loadEditorTexts, startTranslation } from '@/locales/runtime'
import { SourceMonitorStore } from '@/render/preview/source-monitor-store'
import { mediaLibraryService } from '@/storage/library/media-library-service'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { libraryPorts } from '@/storage/ports'
import { makeTestFolder, openTestWorkspace } from '@/storage/workspace/private-folder-fixture'
import { createProject } from '@/storage/workspace/project-list'
import '@/ui/kit/theme.css'
import { deleteProxies } from './card-actions'
import { EmbeddedSubtitlePicker } from './embedded-subtitle-picker'
import { EmbeddedSubtitlePickerStore } from './embedded-subtitles'
import { importCopiedFiles, importLinkedFiles } from './import-media'
import { MediaLibraryPanel } from './media-library-panel'
import { MediaPicker } from './media-picker'

let root: Root
let folder: FileSystemDirectoryHandle

const library = () => MediaLibraryStore.getState()
/**
 * Names match by part and in any case, so '0.mp4' would also find the card '10.mp4'; the first hit
 * in page order is taken.
 */
const card = (name: string) => page.getByRole('option', { name }).first()
const names = () => library().mediaItems.map(({ fileName }) => fileName)

/**
 * The content defaults to the file's own name, so files of different names differ in content too,
 * and a test can tell by the text which one it got. An existing file of that name is overwritten.
 */
async function fileHandle(name: string, content: string | ArrayBuffer = name): Promise<FileSystemFileHandle> {
  const handle = await folder.getFileHandle(name, { create: true })
  const writable = await handle.createWritable()
  await writable.write(content)
  await writable.close()
  return handle
}

/** What the person chooses in the system's dialog. */
function choose(...handles: FileSystemFileHandle[]): void {
  // A plain assignment, which restoreAllMocks does not undo: the choice stands until the next call
  // replaces it.
  Object.assign(window, { showOpenFilePicker: async () => handles })
}

async function importAll(...fileNames: string[]): Promise<string[]> {
  const handles = await Promise.all(fileNames.map((name) => fileHandle(name)))
  const media = await library().importHandles(handles)
  return media.map(({ id }) => id)
}

function dropOnPanel(data: object): void {
  const event = new DragEvent('drop', { bubbles: true, cancelable: true })
  // The event's constructor accepts nothing but a genuine DataTransfer, which a script cannot fill
  // with file handles, so a plain object is put over the property. React listens at the root,
  // which is why the event has to bubble.
  Object.defineProperty(event, 'dataTransfer', {
    value: { types: [], items: [], getData: () => '', ...data },
  })
  document.querySelector('.quobrix-media-library')!.dispatchEvent(event)
}

beforeAll(async () => {
  localStorage.setItem('quobrix-studio-language', 'en')
  await startTranslation()
  await loadEditorTexts()
  await openTestWorkspace()
  folder = await makeTestFolder()
  const metadata = { type: 'video', duration: 2, width: 64, height: 36, fps: 30, codec: 'avc' } as const
  // Reading a file gives these values whatever is in it, so a file holding nothing but its name
  // can pass as a film. Two seconds at 30 frames per second make clips of 60 frames. It is
  // assigned, not spied on, so restoreAllMocks leaves it in place and tests can wrap it.
  libraryPorts.processMedia = async () => ({ metadata })
})
beforeEach(async () => {
  for (const level of ['info', 'warn', 'error', 'log'] as const) {
    vi.spyOn(console, level).mockImplementation(() => {})
  }
  const projectId = crypto.randomUUID()
  await createProject({ name: 'film', description: '', width: 1920, height: 1080, fps: 30 }, projectId)
  fillTimeline({ items: [] })
  library().setCurrentProject(projectId)
  await library().loadMediaItems()
  const host = document.body.appendChild(document.createElement('div'))
  // The size decides how many cards fit: in this width two stand side by side, which the test of
  // the large library counts on when ArrowUp leads from 599 to 597.
  Object.assign(host.style, { width: '284px', height: '500px' })
  root = createRoot(host)
  root.render(
    <>
      <MediaLibraryPanel />
      <EmbeddedSubtitlePicker />
    </>,
  )
  await expect.element(page.getByRole('listbox')).toBeInTheDocument()
})
afterEach(() => {
  // Both stores keep what is open outside React, so unmounting the panel alone would leave it open
  // for the next test.
  SourceMonitorStore.getState().setMediaId(null)
  EmbeddedSubtitlePickerStore.getState().close()
  root.unmount()
  document.body.replaceChildren()
  vi.restoreAllMocks()
})

describe('import', () => {
  test('takes the files that are picked', async () => {
    choose(await fileHandle('dusk.mp4'), await fileHandle('pier.mp4'))
    await userEvent.click(page.getByRole('button', { name: 'Import' }).first())
    await expect.element(card('dusk.mp4')).toBeVisible()
    await expect.element(card('pier.mp4')).toBeVisible()
  })

  test('takes files that are dropped, but nothing out of the library itself', async () => {
    const handle = await fileHandle('drop.mp4')
    const item = { kind: 'file', getAsFileSystemHandle: async () => handle, getAsFile: () => null }
    const payload = JSON.stringify({ type: 'media-item', mediaId: 'a' })
    // Both drops carry the same file. The JSON type and payload mark this one as a drag out of the
    // library, and that alone has to keep the file out.
    dropOnPanel({ types: ['application/json'], items: [item], getData: () => payload })
    // That nothing happens cannot be waited for, so an import started by mistake gets 50 ms to
    // show itself.
    await new Promise((resolve) => setTimeout(resolve, 50))
    expect(names()).toEqual([])
    dropOnPanel({ types: ['Files'], items: [item] })
    await expect.element(card('drop.mp4')).toBeVisible()
  })

  test('of several files shows what is still to come, and can be stopped', async () => {
    const readings: (() => void)[] = []
    onTestFinished(() => {
      for (const finish of readings) finish()
    })
    // Taken before the spy goes in; looked up inside the mock, it would be the mock itself and
    // call itself without end.
    const { processMedia } = libraryPorts
    vi.spyOn(libraryPorts, 'processMedia').mockImplementation(async (...file) => {
      await new Promise<void>((resolve) => readings.push(resolve))
      return processMedia(...file)
    })
    choose(await fileHandle('a.mp4'), await fileHandle('b.mp4'), await fileHandle('c.mp4'))
    await userEvent.click(page.getByRole('button', { name: 'Import' }).first())
    await expect.element(page.getByText('Importing 1 of 3')).toBeInTheDocument()
    await vi.waitFor(() => expect(readings).toHaveLength(1))
    // Stopping comes while a.mp4 is still being read. That file is finished and kept once it is
    // released; the two behind it stay out.
    await userEvent.click(page.getByRole('button', { name: 'Stop' }))
    readings[0]!()
    await expect.element(page.getByRole('button', { name: 'Stop' })).not.toBeInTheDocument()
    expect(names()).toEqual(['a.mp4'])
  })

  test.each([
    ['linked', importLinkedFiles],
    ['copied', importCopiedFiles],
  ])('tells once what became of the files that were %s', async (_how, importFiles) => {
    const told: Notice[] = []
    installNoticePresenter((notice) => told.push(notice))
    const known = await fileHandle('known.mp4')
    choose(known)
    await importFiles()
    expect(told).toEqual([])
    // One file the library already has, one new one and one of a type it does not take: known.mp4
    // is not listed twice, notes.xyz stays out, and a single error notice speaks for the whole
    // batch.
    choose(known, await fileHandle('new.mp4'), await fileHandle('notes.xyz'))
    await importFiles()
    expect(names().toSorted()).toEqual(['known.mp4', 'new.mp4'])
    expect(told).toMatchObject([{ kind: 'error', title: expect.stringContaining('1') }])
  })
})

test('a card stays where it is while more files come in', async () => {
  await importAll('old.mp4')
  await expect.element(card('old.mp4')).toBeVisible()
  const handles = await Promise.all(['one.mp4', 'two.mp4', 'three.mp4'].map((name) => fileHandle(name)))
  const places = new Map<string, string>()
  const moved: string[] = []
  // Looks at the cards only while the import bar is there, because they may shift when an import
  // begins. The place where a card is first seen counts as its own; an id is noted as moved when a
  // later look finds other coordinates.
  const look = () => {
    if (!document.querySelector('.quobrix-media-import-bar')) return
    for (const option of document.querySelectorAll<HTMLElement>('[data-media-id]')) {
      const { x, y } = option.getBoundingClientRect()
      const id = option.dataset.mediaId!
      const place = `${x} ${y}`
      if ((places.get(id) ?? place) !== place) moved.push(id)
      places.set(id, place)
    }
  }
  const frames = setInterval(look, 5)
  choose(...handles)
  await page.getByRole('button', { name: 'Import', exact: true }).first().click()
  await expect.poll(() => names()).toEqual(['one.mp4', 'two.mp4', 'three.mp4', 'old.mp4'])
  clearInterval(frames)
  // Without this the test would also pass if the import ended before a single look had seen a
  // card.
  expect(places.size).toBeGreaterThan(1)
  expect(moved).toEqual([])
})

test('many files are read side by side, and come in one behind the other', async () => {
  const fileNames = Array.from({ length: 24 }, (_, at) => `${at + 10}.mp4`)
  const { processMedia } = libraryPorts
  let reading = 0
  let most = 0
  // Counts how many readings run at once and lets later ones end sooner: while none is done, the
  // first waits 40 ms, the second 20, the fourth 10. The files thus finish in another order than
  // they were chosen, which the check of the lists needs.
  vi.spyOn(libraryPorts, 'processMedia').mockImplementation(async (...file) => {
    most = Math.max(most, ++reading)
    // The first of those that are read together takes longest.
    await new Promise((resolve) => setTimeout(resolve, 40 / reading))
    reading--
    return processMedia(...file)
  })
  const lists: string[][] = []
  onTestFinished(MediaLibraryStore.subscribe(() => lists.push(names())))
  choose(...(await Promise.all(fileNames.map((name) => fileHandle(name)))))
  await importLinkedFiles()
  expect(most).toBeGreaterThan(2)
  // Each list must be the beginning of the final one: with three files in, it is 10, 11 and 12. A
  // file that overtakes another fails here even if the order is right in the end.
  for (const list of lists) expect(list).toEqual(fileNames.slice(0, list.length))
  expect(names()).toEqual(fileNames)
})

test('a card takes the selection along when it belongs to it', async () => {
  const [first, second, third] = await importAll('one.mp4', 'two.mp4', 'three.mp4')
  await userEvent.click(card('one.mp4'))
  await userEvent.click(card('two.mp4'), { modifiers: ['Control'] })
  const drag = (name: string) => {
    const dataTransfer = new DataTransfer()
    const element = card(name).element()
    element.dispatchEvent(new DragEvent('dragstart', { bubbles: true, dataTransfer }))
    // Read before dragend, which clears the payload, as the last line of the test checks.
    const dragged = currentMediaDragPayload()?.items.map(({ mediaId }) => mediaId)
    element.dispatchEvent(new DragEvent('dragend', { bubbles: true }))
    return { payload: JSON.parse(dataTransfer.getData('application/json')), dragged }
  }
  const several = drag('two.mp4')
  expect(several.payload.items.map(({ fileName }: { fileName: string }) => fileName)).toEqual([
    'one.mp4',
    'two.mp4',
  ])
  expect(several).toMatchObject({ payload: { type: 'media-items' }, dragged: [first, second] })
  // three.mp4 is outside the selection of the other two, so it goes alone, and in another form:
  // its fields stand directly in the payload, not in a list of items.
  const single = {
    type: 'media-item',
    mediaId: third,
    mediaType: 'video',
    fileName: 'three.mp4',
    duration: 2,
  }
  expect(drag('three.mp4')).toEqual({ payload: single, dragged: [third] })
  expect(currentMediaDragPayload()).toBeNull()
})

test('of a large library only the cards near the view are built, and all can be selected', async () => {
  const [id] = await importAll('one.mp4')
  const medium = library().mediaById[id!]!
  library().replaceMediaItems(
    Array.from({ length: 600 }, (_, at) => ({ ...medium, id: `${at}`, fileName: `${at}.mp4` })),
  )
  await userEvent.click(card('0.mp4'))
  const built = () =>
    ['0', '9', '599'].filter((shown) => document.querySelector(`[data-media-id="${shown}"]`))
  expect(built()).toEqual(['0', '9'])
  const list = page.getByRole('listbox').element()
  list.scrollTop = list.scrollHeight
  // The keys stay with the card that has the focus.
  await expect.poll(built).toEqual(['0', '599'])
  expect(card('599.mp4').element().getBoundingClientRect().bottom).toBeLessThan(
    list.getBoundingClientRect().bottom,
  )
  // The range runs from card 0, clicked first, to 599 and takes in cards that have no element in
  // the page.
  await userEvent.click(card('599.mp4'), { modifiers: ['Shift'] })
  expect(library().selectedMediaIds).toHaveLength(600)
  await userEvent.keyboard('{ArrowUp}')
  await expect.element(card('597.mp4')).toHaveFocus()
  expect(library().selectedMediaIds).toEqual(['597'])
})

test('a double click opens the source monitor, Enter adds a clip at the playhead on a free track', async () => {
  await importAll('shot.mp4')
  fillTimeline({ items: [makeClip('other', 'V1', 0, 90)] })
  PlaybackStore.getState().setCurrentFrame(30)
  await userEvent.dblClick(card('shot.mp4'))
  await expect.element(page.getByRole('region', { name: 'Source monitor' })).toHaveFocus()
  expect(ItemsStore.getState().items).toHaveLength(1)
  // Reached with Tab, a card has the focus but is not selected.
  MediaLibraryStore.setState({ selectedMediaIds: [] })
  ;(card('shot.mp4').element() as HTMLElement).focus()
  await userEvent.keyboard('{Enter}')
  await vi.waitFor(() => expect(ItemsStore.getState().items).toHaveLength(2))
  const added = ItemsStore.getState().items.find(({ id }) => id !== 'other')!
  // 60 frames from the playhead at 30 end at 90. Asking for the spans of the clip's own track also
  // shows that it is alone there; on V1 the span from 0 to 90 would be listed too.
  expect(spansOnTrack(added.trackId)).toEqual([[30, 90]])
})

test('subtitles inside a film become captions over its clips', async () => {
  const subtitles = new TextSubtitleSource('webvtt')
  const target = new BufferTarget()
  const output = new Output({ format: new MkvOutputFormat(), target })
  output.addSubtitleTrack(subtitles, { languageCode: 'eng', name: 'Director' })
  // Tracks have to be added before start, and the target has no buffer until finalize is done.
  await output.start()
  await subtitles.add('WEBVTT\n\n00:00.200 --> 00:01.000\nGood morning')
  await output.finalize()
  const [film] = await library().importHandles([await fileHandle('talk.mkv', target.buffer!)])
  fillTimeline({ items: [makeClip('talk', 'V1', 0, 60, { mediaId: film!.id })] })
  const extract = async () => {
    await userEvent.click(card('talk.mkv'), { button: 'right' })
    await userEvent.click(page.getByRole('menuitem', { name: 'Extract embedded subtitles…' }))
  }
  await extract()
  const track = page.getByRole('button', { name: /^Director/ })
  await expect.element(track).toHaveTextContent('DirectorDefaultTrack 1 · WEBVTT1 caption')
  await userEvent.click(track)
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument()
  const captions = ItemsStore.getState().items.find(({ type }) => type === 'subtitle')
  expect(captions).toMatchObject({ cues: [{ text: 'Good morning' }] })

  // Now the file is gone. The same menu item must take NotFoundError as a lost file and mark the
  // medium accordingly.
  vi.spyOn(mediaLibraryService, 'getMediaFile').mockRejectedValue(new DOMException('', 'NotFoundError'))
  await extract()
  await vi.waitFor(() =>
    expect(library().brokenMediaInfo[film!.id]).toMatchObject({ reason: 'file_missing' }),
  )
})

test('assets are filed and tagged as one undo step, and listed by folder and tag', async () => {
  await importAll('one.mp4', 'two.mp4', 'three.mp4')
  const choose = async (field: string, option: string) => {
    await userEvent.click(page.getByRole('combobox', { name: field }))
    await userEvent.click(page.getByRole('option', { name: option }))
  }
  const filter = async (menu: string, choice: string) => {
    await userEvent.click(page.getByRole('button', { name: 'Show and sort' }))
    await userEvent.click(page.getByRole('menuitem', { name: menu }))
    await userEvent.click(page.getByRole('menuitemradio', { name: choice }))
  }
  const shown = () =>
    Array.from(document.querySelectorAll('[data-media-id] .quobrix-media-name'), (name) => name.textContent)
  await userEvent.click(card('one.mp4'))
  await userEvent.click(card('two.mp4'), { modifiers: ['Control'] })
  // A right click on a card of the selection leaves the selection as it is, so the dialog works on
  // both files.
  await userEvent.click(card('two.mp4'), { button: 'right' })
  await userEvent.click(page.getByRole('menuitem', { name: 'Organize…' }))
  await choose('Folder', 'New folder…')
  await userEvent.fill(page.getByRole('textbox', { name: 'Name of the folder' }), 'Shoot/Day 1')
  await userEvent.fill(page.getByRole('textbox', { name: 'Add tags' }), 'b-roll, night')
  await userEvent.click(page.getByRole('button', { name: 'Apply' }))
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument()

  await filter('Folder', 'Shoot / Day 1')
  await filter('Tag', 'night')
  await expect.element(page.getByText('Shoot / Day 1 · #night')).toBeVisible()
  expect(shown()).toEqual(['one.mp4', 'two.mp4'])
  await userEvent.click(page.getByRole('button', { name: 'Show all assets' }))
  await vi.waitFor(() => expect(shown()).toHaveLength(3))
  expect(library().selectedMediaIds).toEqual([])

  // A single step takes back the new folder, its assignment and the tags, so the dialog must have
  // applied them together.
  stepEditorHistory('undo')
  expect(AssetOrganizationStore.getState().organization).toEqual({ folders: [], assets: [] })
})

test('media in use are deleted with their clips, once the person has agreed', async () => {
  const [id] = await importAll('used.mp4', 'free.mp4')
  // Picture and sound share one linkedGroupId, so the question counts them as 1 clip, and both go
  // with the medium. The third clip has no medium and must stay.
  fillTimeline({
    items: [
      makeClip('picture', 'V1', 0, 60, { mediaId: id, linkedGroupId: 'l' }),
      makeClip('sound', 'A1', 0, 60, { mediaId: id, linkedGroupId: 'l' }),
      makeClip('other', 'V1', 60, 90),
    ],
  })
  await userEvent.click(card('used.mp4'))
  await userEvent.keyboard('{Delete}')
  await expect.element(page.getByText(/^1 clip on the timeline uses it/)).toBeVisible()
  await userEvent.click(page.getByRole('button', { name: 'Cancel' }))
  expect(names()).toContain('used.mp4')
  await expect.element(card('used.mp4')).toHaveFocus()
  await userEvent.keyboard('{Delete}')
  await userEvent.click(page.getByRole('button', { name: 'Delete' }))
  await vi.waitFor(() => expect(ItemsStore.getState().items.map((item) => item.id)).toEqual(['other']))
  expect(names()).toEqual(['free.mp4'])
})

test('a new logo takes the place of the old one on every timeline, as one undo step', async () => {
  const [old, logo] = await importAll('logo.png', 'logo-new.png', 'song.mp3')
  const shown = (id: string, from: number) =>
    makeClip(id, 'V1', from, from + 30, { type: 'image', mediaId: old })
  // One use is protected, one is plain, and the third moves into a compound clip below; the
  // replacement has to reach them all.
  fillTimeline({
    items: [
      { ...shown('opening', 0), ownership: { protected: true } },
      shown('middle', 60),
      shown('end', 120),
    ],
  })
  createCompoundClip('Credits', ['end'])
  // Media ids of the timeline and of the compound clip's contents. Clips without a medium, such as
  // the compound clip itself, drop out through the empty array.
  const logos = () =>
    [...ItemsStore.getState().items, ...allCompositions()[0]!.items].flatMap(({ mediaId }) => mediaId ?? [])
  await userEvent.click(card('logo.png'), { button: 'right' })
  await userEvent.click(page.getByRole('menuitem', { name: 'Replace in the film…' }))
  // The pattern would match both logos and the song, and the check needs exactly one element. It
  // passes only if the old logo and the audio file are not offered.
  const files = page.getByRole('dialog').getByRole('button', { name: /logo|song/ })
  await expect.element(files).toHaveTextContent('logo-new.png')
  await userEvent.click(files)
  await expect.poll(logos).toEqual([logo, logo, logo])
  await expect.element(card('logo.png')).toHaveFocus()
  stepEditorHistory('undo')
  expect(logos()).toEqual([old, old, old])

  await userEvent.click(card('logo-new.png'), { button: 'right' })
  // Waits for the menu to be open first; before that, no entry would be found either, and the
  // check below would prove nothing.
  await expect.element(page.getByRole('menuitem', { name: 'Add at the playhead' })).toBeVisible()
  expect(page.getByRole('menuitem', { name: 'Replace in the film…' }).elements()).toEqual([])
})

test('a folder is searched for missing files, and the person asked about one that has the name alone', async () => {
  const [sharp, recut] = await importAll('C0001.mp4', 'recut.mp4')
  for (const name of ['C0001.mp4', 'recut.mp4']) await folder.removeEntry(name)
  await library().scanMediaHealth()
  await expect.element(page.getByText('2 files cannot be found')).toBeVisible()

  const top = folder
  const moved = await top.getDirectoryHandle('moved', { create: true })
  // Two files bear the name C0001.mp4, but only the one in B has the content that was imported,
  // its own name. recut.mp4 comes back with other content, so the name is all it shares.
  for (const [card, content] of Object.entries({ A: 'another film', B: 'C0001.mp4' })) {
    folder = await moved.getDirectoryHandle(card, { create: true })
    await fileHandle('C0001.mp4', content)
  }
  await fileHandle('recut.mp4', 'a shorter cut')
  // Set back, as later tests write into the outer folder.
  folder = top
  Object.assign(window, { showDirectoryPicker: async () => moved })
  const told: Notice[] = []
  installNoticePresenter((notice) => told.push(notice))

  await userEvent.click(page.getByRole('button', { name: 'Locate…' }))
  await userEvent.click(page.getByRole('menuitem', { name: 'Choose a folder…' }))
  // Equal content settles C0001.mp4 without a question, and recut.mp4 stays broken until the
  // person decides.
  await vi.waitFor(() => expect(library().brokenMediaIds).toEqual([recut]))
  const contentOf = async (id: string) => (await mediaLibraryService.getMediaFile(id))?.text()
  expect(await contentOf(sharp!)).toBe('C0001.mp4')
  await vi.waitFor(() => expect(told.at(-1)).toMatchObject({ kind: 'warning', description: 'recut.mp4' }))
  told.at(-1)!.action!.onClick()
  await vi.waitFor(() => expect(library().brokenMediaIds).toEqual([]))
  expect(await contentOf(recut!)).toBe('a shorter cut')
})

test('one click allows all files that the browser keeps back, and asks for none of them', async () => {
  const ids = await importAll('one.mp4', 'two.mp4')
  for (const id of ids) library().markMediaBroken(id, { reason: 'permission_denied' })
  await expect.element(page.getByText('2 files need your permission again')).toBeVisible()
  expect(page.getByRole('button', { name: 'Locate…' }).elements()).toEqual([])
  const picker = vi.fn()
  Object.assign(window, { showOpenFilePicker: picker })
  await userEvent.click(page.getByRole('button', { name: 'Allow access' }))
  await vi.waitFor(() => expect(library().brokenMediaIds).toEqual([]))
  expect(picker).not.toHaveBeenCalled()
})

test('media of equal content lose their proxy together, by one deletion', async () => {
  const [first, second] = await importAll('a.mp4', 'b.mp4')
  const same = library().mediaItems.map((media) => ({ ...media, contentHash: 'same' }))
  library().replaceMediaItems(same)
  for (const id of [first!, second!]) library().setProxyStatus(id, 'ready')
  const deleteProxy = vi.spyOn(libraryPorts.proxyService, 'deleteProxy').mockResolvedValue()
  await deleteProxies(same)
  expect(deleteProxy).toHaveBeenCalledTimes(1)
  expect(library().proxyStatus).toEqual({})
  for (const id of [first!, second!]) library().setProxyStatus(id, 'ready')
  // Only the first medium is handed over, yet the failure has to show on both, because they share
  // one proxy through their equal contentHash.
  deleteProxy.mockRejectedValue(new Error('busy'))
  await deleteProxies(same.slice(0, 1))
  expect(library().proxyStatus).toEqual({ [first!]: 'error', [second!]: 'error' })
})

test('the picker lists one kind, searched by name in any case', async () => {
  await importAll('Intro song.mp3', 'outro.mp3', 'intro.mp4')
  const onPick = vi.fn()
  root.render(<MediaPicker type="audio" open onPick={onPick} />)
  await userEvent.fill(page.getByRole('searchbox'), 'INTRO')
  // Matches .mp3 and .mp4 rows alike, and a single row must be left: outro.mp3 fails the search,
  // intro.mp4 fits it but is a video.
  const rows = page.getByRole('button', { name: /\.mp/ })
  await expect.element(rows).toHaveTextContent('Intro song.mp3')
  await userEvent.click(rows)
  expect(onPick).toHaveBeenCalledWith(
    library().mediaItems.find((media) => media.fileName === 'Intro song.mp3')!.id,
  )
})
