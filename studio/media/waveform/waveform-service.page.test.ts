/*
 * Runs the waveform service against real storage and sounds made on the spot, from decoding
 * through to the stored records and files. The tests share one workspace that is not emptied
 * between them, so each uses media ids of its own. Where a test wants an answer from storage it
 * passes the address `blob:gone`, behind which there is nothing to decode. Storing can go on after
 * a waveform has been handed out, so tests wait for the stored data before they rely on it.
 */
import { beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { encodeWav } from '@/base/wav'
import { ObjectUrlRegistry } from '@/storage/library/object-urls'
import type { Workspace } from '@/storage/records'
import { workspaceWaveformPath } from '@/storage/workspace/paths'
import { openTestWorkspace } from '@/storage/workspace/private-folder-fixture'
import { currentWorkspaceScope, writeScopedFile } from '@/storage/workspace/storage-scope'
import {
  deleteWaveform,
  getWaveformMeta,
  getWaveformRecord,
  saveWaveformRecord,
} from '@/storage/workspace/waveform-records'
import { readWorkspaceFile } from '@/storage/workspace/workspace-files'
import { makeTestSound, makeTestVideo } from '../media-fixture'
import type { CachedWaveform } from '../records'
import { decodePeaksOnPage } from './decode-peaks-on-page'
import { waveformFiles } from './waveform-files'
import { waveformService } from './waveform-service'

let workspace: Workspace

beforeAll(async () => {
  workspace = await openTestWorkspace()
})

beforeEach(() => {
  // The service is one object for all tests, so it is reset before each.
  waveformService.dispose()
  for (const level of ['info', 'warn', 'error'] as const)
    vi.spyOn(console, level).mockImplementation(() => {})
})

function addressOf(file: Blob): string {
  const url = URL.createObjectURL(file)
  ObjectUrlRegistry.register(url, file)
  return url
}

const beeps = async (seconds: number) => addressOf(await makeTestSound({ seconds, format: 'wav' }))

/** Left beeps in the first half second, right in the second. */
function stereoSound(): Blob {
  const rate = 48_000
  // The left side is at 0.25 during the first half and the right at 0.5 during the second, so
  // neither time nor loudness lets the two be confused.
  const sides = [0, 1].map((side) =>
    Float32Array.from({ length: rate }, (_, at) =>
      Math.floor((at * 2) / rate) === side ? (side + 1) / 4 : 0,
    ),
  )
  return encodeWav({
    sampleRate: rate,
    numberOfChannels: 2,
    length: rate,
    duration: 1,
    getChannelData: (channel) => sides[channel]!,
  })
}

/** Seconds at which a sound begins. */
function onsets({ peaks, sampleRate, stereo }: CachedWaveform, side = 0): number[] {
  const step = stereo ? 2 : 1
  // Frame -1 does not exist and counts as quiet, so a sound that is loud from the first frame has
  // its onset at 0.
  const isLoud = (frame: number) => (peaks[frame * step + side] ?? 0) > 0.3
  return Array.from({ length: peaks.length / step }, (_, frame) => frame)
    .filter((frame) => isLoud(frame) && !isLoud(frame - 1))
    .map((frame) => frame / sampleRate)
}

/**
 * The meta record is written after the bins, so once it is there the bins are too.
 */
const untilStored = (mediaId: string) =>
  vi.waitFor(async () => expect(await getWaveformMeta(mediaId)).not.toBeNull())

it('has the peaks where the sound is, and finds them stored later', async () => {
  const film = await makeTestVideo({ width: 32, height: 32, fps: 10, frames: 35, format: 'mp4', sound: true })
  const announced = vi.fn()
  waveformService.subscribe('film', announced)
  const progress: number[] = []
  const src = addressOf(film)
  const first = waveformService.getWaveform('film', src, (percent) => progress.push(percent))
  // A second call while the first still runs must give the very same promise, not start another
  // decoding.
  expect(waveformService.getWaveform('film', src)).toBe(first)
  const waveform = await first
  expect(waveform).toMatchObject({
    sampleRate: 200,
    channels: 1,
    stereo: false,
    maxPeak: 1,
    isComplete: true,
  })
  expect(waveform.duration).toBeCloseTo(3.5, 1)
  // The beeps begin at whole seconds, so the index of an onset is its expected time. The tolerance
  // is just over two moments of 1/200 s.
  for (const [second, time] of onsets(waveform).entries()) expect(Math.abs(time - second)).toBeLessThan(0.011)
  expect(onsets(waveform)).toHaveLength(4)
  expect(announced).toHaveBeenCalledExactlyOnceWith(waveform)
  expect(progress.at(-1)).toBe(100)

  await untilStored('film')
  // After the reset and with a dead address, the waveform has to come from what was stored.
  waveformService.dispose()
  const stored = await waveformService.getWaveform('film', 'blob:gone')
  expect(stored).toEqual(waveform)
  // With the bin records gone as well, the peaks have to come from the waveform file.
  await deleteWaveform('film')
  waveformService.dispose()
  expect((await waveformService.getWaveform('film', 'blob:gone')).peaks).toEqual(waveform.peaks)
})

it('reads both sides of stereo, also where the browser itself has to decode', async () => {
  const src = addressOf(stereoSound())
  const waveform = await waveformService.getWaveform('stereo', src)
  const fallback = await decodePeaksOnPage(src, 200, new AbortController().signal)
  expect(fallback).toMatchObject({ channels: 2, sampleRate: 200, duration: 1 })
  for (const { peaks } of [waveform, fallback]) {
    // One second at 200 moments with two values each.
    expect(peaks).toHaveLength(400)
    // Moment 50 is at 0.25 s, where only the left side sounds. Its 0.25 against the loudest 0.5
    // gives 0.5; moment 150, at 0.75 s, has the right side at 1.
    expect([peaks[2 * 50], peaks[2 * 50 + 1]]).toEqual([expect.closeTo(0.5, 1), 0])
    expect([peaks[2 * 150], peaks[2 * 150 + 1]]).toEqual([0, expect.closeTo(1, 1)])
  }
})

it('is silent for a film without sound', async () => {
  const film = await makeTestVideo({ width: 32, height: 32, fps: 10, frames: 10, format: 'webm' })
  // A silent waveform still has its full length: ten frames at ten a second are one second, hence
  // 200 zeros.
  expect(await waveformService.getWaveform('mute', addressOf(film))).toMatchObject({
    maxPeak: 0,
    peaks: new Float32Array(200),
  })
})

it('shows a visible stretch first, and the same one again from storage', async () => {
  const src = await beeps(20)
  const stretch = await waveformService.prepareVisibleWaveformRange('long', src, 12.34, 13.1, 200)
  expect(stretch).toMatchObject({ sampleRate: 100, isComplete: false, duration: 20 })
  expect(onsets(stretch!).at(-1)).toBe(13)
  // The stretch is returned before its file need be there, so the test waits until a lookup finds
  // it.
  await vi.waitFor(async () =>
    expect(await waveformFiles.getCachedRange('long', 100, 12.5, 13)).not.toBeNull(),
  )
  // This lies within the stretch asked for before, so storage can answer. The stretch from 2 to 3
  // s is not stored, and its dead address leaves null.
  const again = await waveformService.prepareVisibleWaveformRange('long', 'blob:gone', 12.5, 13.05, 200)
  expect(onsets(again!)).toEqual([13])
  expect(await waveformService.prepareVisibleWaveformRange('long', 'blob:gone', 2, 3, 200)).toBeNull()
  const whole = waveformService.getWaveform('long', src)
  // While the whole waveform is being made, no separate stretch is prepared, even with a good
  // address.
  expect(await waveformService.prepareVisibleWaveformRange('long', src, 2, 3, 200)).toBeNull()
  await whole
})

it('never lets a late overview take the place of the whole waveform', async () => {
  const src = await beeps(3)
  const overview = await waveformService.prepareOverviewWaveform('clip', src)
  expect([overview.sampleRate, onsets(overview)]).toEqual([10, [0, 1, 2]])
  await vi.waitFor(async () => expect(await waveformFiles.getMetadata('clip')).not.toBeNull())
  expect(await waveformService.getDisplayLevel('clip', 0)).toMatchObject({ sampleRate: 10 })
  await waveformService.getWaveform('clip', src)
  await untilStored('clip')
  // Plays the late overview: its rate of 10 is below the stored 200, so the save must leave the
  // file as it is.
  await waveformFiles.save('clip', {
    duration: 3,
    channels: 1,
    levels: [{ sampleRate: 10, peaks: new Float32Array(30) }],
  })
  expect(await waveformService.getDisplayLevel('clip', 0)).toMatchObject({ sampleRate: 200 })
  // The three levels have 200, 50 and 10 moments a second. At the coarsest, 3 s give 30 values.
  expect((await waveformService.getDisplayLevel('clip', 2))!.peaks).toHaveLength(30)
  // At 50 moments a second, second 1 begins at moment 50.
  expect(await waveformFiles.getLevelRange('clip', 1, 1, 2)).toMatchObject({
    startSample: 50,
    sampleRate: 50,
  })
  // Levels count from 0, so 3 is one past the last.
  expect(await waveformFiles.getLevel('clip', 3)).toBeNull()
})

it('ends the making of a waveform and goes on with the next', async () => {
  const [running, waiting, next] = await Promise.all([beeps(60), beeps(2), beeps(1)])
  const made = [running, waiting, next].map((src, at) => waveformService.getWaveform(`queue-${at}`, src))
  // The middle one is ended first and then the long one before it. The last can finish only if
  // neither leaves the queue stuck.
  waveformService.abort('queue-1')
  await expect(made[1]).rejects.toThrow(expect.objectContaining({ name: 'AbortError' }))
  waveformService.abort('queue-0')
  await expect(made[0]).rejects.toThrow(expect.objectContaining({ name: 'AbortError' }))
  expect((await made[2])!.duration).toBe(1)
})

it('stores nothing of a medium that is cleared meanwhile', async () => {
  const src = await beeps(30)
  const made = waveformService.getWaveform('deleted', src)
  const cleared = waveformService.clearMedia('deleted')
  await expect(made).rejects.toThrow(expect.objectContaining({ name: 'AbortError' }))
  await cleared
  // The second round clears after the waveform has been handed out, when its storing may still be
  // under way.
  await waveformService.getWaveform('deleted', src)
  await waveformService.clearMedia('deleted')
  // That nothing is written cannot be waited for, so a late write gets some time to show itself.
  await new Promise((resolve) => setTimeout(resolve, 200))
  expect(await getWaveformMeta('deleted')).toBeNull()
  expect(await getWaveformRecord('deleted:bin:0')).toBeNull()
  expect(await waveformFiles.getMetadata('deleted')).toBeNull()
  expect(await readWorkspaceFile(workspace.root, workspaceWaveformPath('deleted'))).toBeNull()
})

// Each case spoils one thing `loadWaveformBins` checks: the rate, the number of bins against the
// single one stored, or the meta record, which the last case leaves out.
it.each<[string, () => Promise<void>]>([
  ['at another rate', () => saveMeta({ sampleRate: 44_100 })],
  ['with a bin missing', () => saveMeta({ binCount: 4 })],
  ['without the record that ends it', () => saveBin('stale')],
])('makes a stored waveform anew that is %s', async (_fault, prepare) => {
  await deleteWaveform('stale')
  await waveformFiles.delete('stale')
  waveformService.dispose()
  await saveBin('stale')
  await prepare()
  // The stored bin holds zeros, so onsets at 0 and 1 can only come from the new sound.
  expect(onsets(await waveformService.getWaveform('stale', await beeps(2)))).toEqual([0, 1])
})

/**
 * The cases above use these constants inside functions that run after the module has loaded, so
 * they may be declared below them.
 */
const createdAt = 0
const saveBin = (mediaId: string) =>
  saveWaveformRecord({
    kind: 'bin',
    id: `${mediaId}:bin:0`,
    mediaId,
    binIndex: 0,
    samples: 4,
    createdAt,
    peaks: new Float32Array(4).buffer,
  })
/**
 * `fields` is spread last, so a case overrides one value of a record that otherwise fits the bin.
 */
const saveMeta = (fields: { sampleRate?: number; binCount?: number }) =>
  saveWaveformRecord({
    kind: 'meta',
    id: 'stale',
    mediaId: 'stale',
    sampleRate: 200,
    totalSamples: 4,
    binCount: 1,
    binDurationSec: 30,
    duration: 2,
    channels: 1,
    createdAt,
    ...fields,
  })

it('takes over what an earlier version stored', async () => {
  // Three values at 200 a second make the 0.015 s. They stand one a moment although the record
  // names two channels, hence `stereo: false`.
  const peaks = new Float32Array([0, 1, 0.5])
  await saveWaveformRecord({
    id: 'old',
    mediaId: 'old',
    peaks: peaks.buffer,
    duration: 0.015,
    sampleRate: 200,
    channels: 2,
  })
  expect(await waveformService.getWaveform('old', 'blob:gone')).toMatchObject({ peaks, stereo: false })
  await vi.waitFor(async () => expect((await waveformFiles.getLevel('old', 0))?.peaks).toEqual(peaks))
})

it('brings files back from the workspace and removes damaged ones', async () => {
  const levels = [{ sampleRate: 200, peaks: new Float32Array([1, 0.5]) }]
  await waveformFiles.save('kept', { duration: 0.01, channels: 1, levels })
  const before = await waveformFiles.getStorageUsage()
  const { root } = workspace
  const copy = (await readWorkspaceFile(root, workspaceWaveformPath('kept')))!
  // Fifty bytes hold the whole 48-byte header but only 2 of the 12 bytes of the first level entry,
  // so the file is recognised and reading its index throws.
  const damaged = copy.slice(0, 50)
  await writeScopedFile(currentWorkspaceScope(), 'waveforms/kept.bin', damaged)
  await waveformFiles.hydrateFromWorkspace('kept')
  expect(await waveformFiles.getAllLevels('kept')).toMatchObject({ levels })
  // The copy has replaced the damaged file rather than been added beside it, so count and size are
  // as before.
  expect(await waveformFiles.getStorageUsage()).toEqual(before)

  await writeScopedFile(currentWorkspaceScope(), 'waveforms/kept.bin', damaged)
  expect(await waveformFiles.getLevel('kept', 0)).toBeNull()
  // Reading the damaged file removed the copy in the workspace too, so there is nothing left to
  // bring back.
  expect(await waveformFiles.hydrateFromWorkspace('kept')).toBe(false)
  await waveformFiles.clearAll()
  expect((await waveformFiles.getStorageUsage()).count).toBe(0)
})
