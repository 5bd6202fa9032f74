/*
 * Runs the sound tools end to end against a test workspace, with the real handlers, stores and
 * music generator. The setup opens one project at 30 fps for all tests, and the timeline is
 * refilled before each one, while imported media stay in the library between tests. Most calls go
 * through a helper that insists on success; the denial test calls its run directly. Expected
 * frames follow from the title layer, which starts at frame 30 and fades in for half a second.
 */
import type { ToolReceipt } from '@quobrix/agent-core/records'
import type { ToolName } from '@quobrix/agent-core/tools/names'
import { beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { generateMusic } from '@/audio/music/generate-music'
import { ItemsStore } from '@/document/core/items-store'
import { MarkersStore } from '@/document/core/markers-store'
import { CurrentProjectStore } from '@/document/core/project-store'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import { documentPorts } from '@/document/load/ports'
import { startRun } from '@/executor/core/editor-fixture'
import { runHandCommand } from '@/executor/core/hand-commands'
import { registerToolHandlers } from '@/executor/core/tool-handlers'
import { soundFile } from '@/executor/media/made-sound'
import { generateThumbnail, processMedia } from '@/media/workers/media-processor'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { libraryPorts } from '@/storage/ports'
import { openTestWorkspace } from '@/storage/workspace/private-folder-fixture'
import { createProject } from '@/storage/workspace/project-list'
import { creationToolHandlers } from '../agent-tools'

const PROJECT = 'film'

beforeAll(async () => {
  // The library reaches media processing through ports, which have to be filled before a test
  // imports a file.
  Object.assign(libraryPorts, { processMedia, generateThumbnail })
  documentPorts.resolveMediaUrl = async () => 'blob:sound'
  registerToolHandlers(creationToolHandlers)
  // The workspace must be open before the project is created in it, and the project must exist
  // before the stores point to it.
  await openTestWorkspace()
  const settings = { name: PROJECT, description: '', width: 64, height: 36, fps: 30 }
  const { project } = await createProject(settings, PROJECT)
  CurrentProjectStore.setState({ currentProject: project! })
  MediaLibraryStore.getState().setCurrentProject(PROJECT)
  MediaLibraryStore.setState({ isLoading: false })
})

beforeEach(() => {
  // Keeps expected log output out of the test report.
  for (const level of ['info', 'warn', 'error'] as const)
    vi.spyOn(console, level).mockImplementation(() => {})
  fillTimeline({
    items: [makeClip('title', 'V1', 30, 240, { fadeIn: 0.5 })],
    tracks: { V1: {}, A1: {} },
  })
})

async function use<Data>(tool: ToolName, args: object): Promise<ToolReceipt & { data: Data }> {
  const receipt = await startRun().call(tool, args)
  // The summary is passed as the assertion message, so a failing tool shows its own reason.
  expect(receipt, receipt.summary).toMatchObject({ status: 'success' })
  // The shape of the data is only asserted to the compiler; each test names what it expects.
  return receipt as ToolReceipt & { data: Data }
}

const assetOf = ({ data }: { data: { asset: { assetId: string } } }) => data.asset.assetId

it('composes music, fits it to the picture, marks its bars and hears its beat', async () => {
  const made = await use<{ asset: { assetId: string }; music: { bars: number } }>('make_music', {
    style: 'launch',
    durationSeconds: 12,
  })
  // No length is given, so it has to come from the picture: the result below is 240 frames, or 8
  // s, although the music was asked for at 12 s.
  const fitted = await use<{ itemId: string; barFrames: number[]; assetId: string }>('fit_music', {
    assetId: assetOf(made),
  })
  const { itemId, barFrames } = fitted.data
  expect(ItemsStore.getState().itemById.get(itemId)).toMatchObject({
    from: 0,
    durationInFrames: 240,
    soundRole: 'music',
    audioFadeIn: 0.5,
  })
  // Fitting yields a different asset from the one that was composed.
  expect(fitted.data.assetId).not.toBe(assetOf(made))
  expect(MarkersStore.getState().markers.map(({ frame }) => frame)).toEqual(barFrames)

  const heard = await use<{ tempo: { bpm: number }; cues: { frame: number }[] }>('analyze_audio', {
    target: { type: 'clip', itemId },
    detail: ['beats', 'loudness'],
  })
  // Average bar length in seconds: bars on frames 0, 60 and 120 give 120 / 2 / 30 = 2.
  const barSeconds = (barFrames.at(-1)! - barFrames[0]!) / (barFrames.length - 1) / 30
  // 240 / barSeconds is the tempo at four beats a bar, so 2 s bars mean 120 bpm. Comparing the
  // ratio with 1 makes the tolerance relative, at half a percent.
  expect(heard.data.tempo.bpm / (240 / barSeconds)).toBeCloseTo(1, 2)

  const marked = await runHandCommand('marker beats', { itemId, every: 'beat' })
  expect((marked.data as { markerIds: string[] }).markerIds.length).toBeGreaterThan(12)
  const wave = await use<{ rows: string[] }>('read_waveform', {
    target: { type: 'timeline', fromFrame: 0, toFrame: 120 },
    columns: 40,
  })
  // Clip joins, left, right, mono, beats, events and the axis make seven, so this also shows that
  // the sound is stereo and that music marks are drawn when no mode is given.
  expect(wave.data.rows).toHaveLength(7)
})

it('loops other music on its bars to the length that is needed', async () => {
  // The song is 16 s long and 720 frames are 24 s, so it cannot fill the length without repeating.
  const { channels, sampleRate } = generateMusic({ type: 'generate', style: 'launch', durationSeconds: 16 })
  const song = soundFile('song', channels, sampleRate)
  const [asset] = await MediaLibraryStore.getState().importMediaFromFile(song, {})
  const fitted = await use<{ itemId: string; barFrames: number[] }>('fit_music', {
    assetId: asset!.id,
    durationFrames: 720,
    role: 'bed',
  })
  const { itemId, barFrames } = fitted.data
  const clip = ItemsStore.getState().itemById.get(itemId)!
  expect(clip).toMatchObject({ durationInFrames: 720, soundRole: 'bed', volume: expect.any(Number) })
  expect(clip.mediaId).not.toBe(asset!.id)
  // Distances between neighbouring bars; a bad loop seam would show as one that is shorter or
  // longer than the rest.
  const lengths = barFrames.slice(1).map((frame, index) => frame - barFrames[index]!)
  // Two frames of leeway allow for bars that do not fall on whole frames.
  expect(Math.max(...lengths) - Math.min(...lengths)).toBeLessThanOrEqual(2)
})

it('lands a sound of the library on the entrance of a layer, at the level of its role', async () => {
  const { data } = await use<{ options: { id: string }[] }>('list_audio_options', {
    category: 'sfx',
    query: 'logo',
  })
  const imported = await use<{ asset: { assetId: string } }>('import_sfx', { soundId: data.options[0]!.id })
  const placed = await use<{ sounds: { itemId: string; hitFrame: number; residualMs: number }[] }>(
    'place_audio',
    {
      target: { type: 'new', name: 'SFX' },
      clips: [{ assetId: assetOf(imported), alignTo: { itemId: 'title' } }],
    },
  )
  const [sound] = placed.data.sounds
  // The title starts at frame 30 and its 0.5 s fade takes 15 frames, so it lands on 45.
  expect(sound).toMatchObject({ hitFrame: 45, role: 'impact' })
  // Half a frame at 30 fps is about 16.7 ms, the most that rounding to the nearest frame can cost.
  expect(Math.abs(sound!.residualMs)).toBeLessThan(17)
  expect(ItemsStore.getState().itemById.get(sound!.itemId)).toMatchObject({
    soundRole: 'impact',
    alignedTo: { itemId: 'title', event: 'land', frame: 45 },
  })
})

it('leaves nothing in the library after a no', async () => {
  const { channels, sampleRate } = generateMusic({ type: 'generate', style: 'launch', durationSeconds: 9 })
  const song = soundFile('refused', channels, sampleRate)
  const [asset] = await MediaLibraryStore.getState().importMediaFromFile(song, {})
  // Taken after the import, so the song itself counts as known and any further asset would break
  // the comparison.
  const known = MediaLibraryStore.getState().mediaItems.map(({ id }) => id)
  // Every approval that this run asks for is answered with no.
  const run = startRun({ approve: async () => false })
  // Covers an accent placed on frames, one made without a place, and a 9 s song that would have to
  // be lengthened to 24 s.
  for (const [tool, args] of [
    ['generate_sfx', { kind: 'glitch', atFrames: [10] }],
    ['generate_sfx', { kind: 'glitch' }],
    ['fit_music', { assetId: asset!.id, durationFrames: 720 }],
  ] as const) {
    expect(await run.call(tool, args)).toMatchObject({ status: 'denied' })
  }
  expect(MediaLibraryStore.getState().mediaItems.map(({ id }) => id)).toEqual(known)
})

it('makes an accent and strikes it on frames', async () => {
  await use('generate_sfx', { kind: 'click', atFrames: [60, 90] })
  // A click gets the role 'ui', which separates the new clips from the title.
  const clicks = ItemsStore.getState().items.filter(({ soundRole }) => soundRole === 'ui')
  expect(clicks.map(({ from }) => from)).toEqual([60, 90])
})
