/*
 * Asks for a copy plan for one clip on one track and looks only at whether there is one. The film
 * is a real encoded file, so codec, size, length and rate are measured from it, while the audio
 * ports are stubs that single tests replace. Each case changes one thing about an otherwise
 * copyable film.
 */
import { ALL_FORMATS, BlobSource, Input } from 'mediabunny'
import { beforeAll, expect, it } from 'vitest'
import { createTrack } from '@/document/core/tracks'
import type { TimelineItem, Track } from '@/document/records'
import { makeTestVideo } from '../media-fixture'
import type { CanvasAudio, RenderSettings } from '../records'
import { convertTimelineToComposition } from './export-composition'
import { exportPorts } from './ports'
import { planSmartCopy } from './smart-copy'

const FPS = 30
const resolution = { width: 64, height: 36 }
/**
 * Thirty frames at 30 fps make one second, just the length of the clip below.
 */
const film = await makeTestVideo({ ...resolution, fps: FPS, frames: 30, format: 'mp4' })
const src = URL.createObjectURL(film)

const clip = { type: 'video', trackId: 'V1', from: 0, durationInFrames: 30, src, sourceFps: FPS }
const track = { ...createTrack({ tracks: [], kind: 'video', order: 0 }), id: 'V1' }

async function canCopy(
  fields: Partial<TimelineItem>,
  tracks: Track[] = [track],
  changes: Partial<RenderSettings> = {},
): Promise<boolean> {
  // The clip's fields come after the defaults, so a test overrides only what it names.
  const composition = convertTimelineToComposition({
    ...resolution,
    fps: FPS,
    tracks,
    transitions: [],
    keyframes: [],
    compositions: [],
    items: [{ id: 'a', label: 'a', ...clip, ...fields } as TimelineItem],
  })
  const settings = { smartCopy: true, colorSpace: 'srgb', codec: 'avc', fps: FPS, resolution, ...changes }
  return (await planSmartCopy(composition, settings as RenderSettings)) !== null
}

beforeAll(() => {
  // By default no sound can be passed through and none is heard, which leaves the decision to the
  // picture.
  exportPorts.canvasAudio = {
    getAudioPacketPassthroughPlan: () => null,
    hasCompositionAudio: async () => false,
  } as Partial<CanvasAudio> as CanvasAudio
})

it('copies a film that is shown whole, and none of which a part or nothing shows', async () => {
  expect(await canCopy({})).toBe(true)
  expect(await canCopy({ trimStart: 10 })).toBe(false)
  expect(await canCopy({ durationInFrames: 20 })).toBe(false)
  // A transform may be there as long as it leaves the picture where it would be without one.
  expect(await canCopy({ transform: { ...resolution, x: 0, y: 0, rotation: 0, opacity: 1 } })).toBe(true)
  expect(await canCopy({ motionTracks: [], volume: -6, linkedGroupId: 'pair' })).toBe(true)
  // Solo on another track hides the video track, so no picture is left to copy.
  const soloed = { ...createTrack({ tracks: [track], kind: 'audio', order: 1 }), solo: true }
  expect(await canCopy({}, [track, soloed])).toBe(false)
})

it('copies a film without sound, though one is planned for every clip', async () => {
  const { canvasAudio } = exportPorts
  // Claims sound for everything; the plan still succeeds, since a file without an audio track and
  // a clip without a sound file settle it first.
  exportPorts.canvasAudio = { ...canvasAudio, hasCompositionAudio: async () => true }
  expect(await canCopy({})).toBe(true)
  expect(await canCopy({ audioSrc: src })).toBe(false)
  // The ports are shared by the tests of this file, so the stub goes back.
  exportPorts.canvasAudio = canvasAudio
})

it('copies no more bits than a small file is to have', async () => {
  const canCopyAs = (quality: RenderSettings['quality'], videoBitrate: number) =>
    canCopy({}, [track], { quality, videoBitrate })
  // The film has more than 1,000 bits a second and fewer than 100 million. Only the lower
  // qualities hold it to that limit.
  expect(await canCopyAs('low', 1_000)).toBe(false)
  expect(await canCopyAs('low', 100_000_000)).toBe(true)
  expect(await canCopyAs('high', 1_000)).toBe(true)
})

it('renders a film whose sound starts before the container can tell', async () => {
  const webm = await makeTestVideo({ ...resolution, fps: FPS, frames: 30, format: 'webm', sound: true })
  const soundSrc = URL.createObjectURL(webm)
  // Names the clip's own file, so the plan gets as far as the start time of the sound.
  exportPorts.canvasAudio.getAudioPacketPassthroughPlan = () => ({ src: soundSrc }) as never
  const changes = { codec: 'vp9', container: 'webm' } as const
  const input = new Input({ source: new BlobSource(webm), formats: ALL_FORMATS })
  const start = await (await input.getPrimaryAudioTrack())!.getFirstTimestamp()
  // Makes sure that the film has the early sound this case depends on.
  expect(start).toBeLessThan(0)
  expect(await canCopy({ src: soundSrc }, [track], changes)).toBe(false)
})
