import { ALL_FORMATS, AudioSampleSink, BlobSource, Input, VideoSampleSink } from 'mediabunny'
import { beforeAll, expect, it } from 'vitest'
import { loudnessOfChannels } from '@/audio/loudness/loudness-meter'
import { LOUDNESS_TARGETS } from '@/audio/loudness/targets'
import { levelAt, sine, soundFileUrl, sumOf } from '@/audio/test-signals'
import { createTrack } from '@/document/core/tracks'
import type { TimelineItem } from '@/document/records'
import { exportVideoRate } from '@/media/export/codecs'
import { convertTimelineToComposition } from '@/media/export/export-composition'
import { discardExportOutput } from '@/media/export/output'
import { renderExport } from '@/media/export/render-export'
import { makeTestVideo, readFrameNumber } from '@/media/media-fixture'
import type { ExportComposition, RenderSettings } from '@/media/records'
import { bindHeadlessStorage } from '@/media/workers/headless-storage'
import { wireStudio } from './wire'

const SIZE = { width: 160, height: 90 }
const SOUND_RATE = 48_000

beforeAll(() => {
  wireStudio()
  bindHeadlessStorage('film-export')
})

interface Film {
  fps: number
  /** Frames of each of its two clips. */
  clipFrames: number
  /** Frames before and after the cut that show both. */
  overlap: number
  /** Source frame that the second clip starts with. */
  secondStart: number
  composition: ExportComposition
}

/** Two clips with beeps at the start of each source second, a crossfade between them and music below. */
async function makeFilm(fps: number): Promise<Film> {
  const clipFrames = Math.round(2 * fps)
  const secondStart = Math.round(fps)
  const file = await makeTestVideo({ ...SIZE, fps, frames: clipFrames * 2, format: 'mp4', sound: true })
  const src = URL.createObjectURL(file)
  const tracks = [
    createTrack({ tracks: [], kind: 'video', order: 0 }),
    createTrack({ tracks: [], kind: 'audio', order: 1 }),
  ]
  const [picture, sound] = tracks.map((track) => track.id)
  const clip = (id: string, from: number, sourceStart: number) =>
    ({
      id,
      type: 'video',
      trackId: picture,
      from,
      durationInFrames: clipFrames,
      label: id,
      src,
      sourceStart,
      sourceFps: fps,
      sourceDuration: clipFrames * 2,
      sourceWidth: SIZE.width,
      sourceHeight: SIZE.height,
      transform: { x: 0, y: 0, ...SIZE, rotation: 0, opacity: 1 },
    }) as TimelineItem
  const music = {
    id: 'music',
    type: 'audio',
    trackId: sound,
    from: 0,
    durationInFrames: clipFrames * 2,
    label: 'music',
    src: soundFileUrl([sumOf(sine(220, -20, 5), sine(3300, -26, 5))]),
    sourceStart: 0,
    sourceFps: fps,
    sourceDuration: Math.round(5 * fps),
  } as TimelineItem
  const composition = convertTimelineToComposition({
    ...SIZE,
    fps,
    tracks,
    items: [clip('first', 0, 0), clip('second', clipFrames, secondStart), music],
    transitions: [
      {
        id: 'fade',
        leftClipId: 'first',
        rightClipId: 'second',
        trackId: picture!,
        type: 'crossfade',
        presentation: 'dissolve',
        timing: 'linear',
        durationInFrames: 12,
        alignment: 0.5,
      },
    ],
    keyframes: [],
    compositions: [],
    loudness: LOUDNESS_TARGETS.social,
  })
  return { fps, clipFrames, overlap: 6, secondStart, composition }
}

function makeSettings(container: 'mp4' | 'webm', fps: number): RenderSettings {
  const isMp4 = container === 'mp4'
  const choice = { codec: isMp4 ? 'avc' : 'vp9', quality: 'high', resolution: SIZE, fps } as const
  return {
    ...choice,
    ...exportVideoRate(choice),
    mode: 'video',
    container,
    audioCodec: isMp4 ? 'aac' : 'opus',
    audioBitrate: 192_000,
    subtitleMode: 'burn',
    colorSpace: 'srgb',
  }
}

async function readFilm(file: Blob) {
  const input = new Input({ source: new BlobSource(file), formats: ALL_FORMATS })
  const video = (await input.getPrimaryVideoTrack())!
  const frames: { time: number; number: number | null }[] = []
  for await (const sample of new VideoSampleSink(video).samples()) {
    frames.push({ time: sample.timestamp, number: readFrameNumber(sample.toCanvasImageSource()) })
    sample.close()
  }
  const seconds = await input.computeDuration()
  const channels = [0, 1].map(() => new Float32Array(Math.ceil(seconds * SOUND_RATE)))
  for await (const sample of new AudioSampleSink((await input.getPrimaryAudioTrack())!).samples()) {
    const start = Math.round(sample.timestamp * SOUND_RATE)
    const frameOffset = Math.max(0, -start)
    const frameCount = Math.min(sample.numberOfFrames, channels[0]!.length - start) - frameOffset
    channels.forEach((channel, planeIndex) => {
      const plane = channel.subarray(start + frameOffset, start + frameOffset + frameCount)
      if (frameCount > 0) sample.copyTo(plane, { planeIndex, format: 'f32-planar', frameOffset, frameCount })
    })
    sample.close()
  }
  const size = { width: await video.getDisplayWidth(), height: await video.getDisplayHeight() }
  input.dispose()
  return { frames, channels, seconds, size }
}

it.each([
  ['mp4', 30],
  ['webm', 30],
  ['mp4', 23.976],
  ['webm', 23.976],
] as const)(
  'exports %s at %f frames a second, every frame once and in step with its sound',
  async (container, fps) => {
    const { composition, clipFrames, overlap, secondStart } = await makeFilm(fps)
    const { result, renderPath } = await renderExport({
      clientSettings: makeSettings(container, fps),
      exportMode: 'video',
      composition,
      signal: new AbortController().signal,
    })
    const film = await readFilm(result.blob)
    await discardExportOutput(result)

    expect(renderPath).toBe('worker')
    expect(result.leftOut).toEqual([])
    expect(film.size).toEqual(SIZE)
    const frameSeconds = 1 / fps
    expect(Math.abs(film.seconds - clipFrames * 2 * frameSeconds)).toBeLessThan(frameSeconds)
    const isMixed = (frame: number) => Math.abs(frame + 0.5 - clipFrames) < overlap
    const expected = Array.from({ length: clipFrames * 2 }, (_, frame) =>
      frame < clipFrames ? frame : frame - clipFrames + secondStart,
    )
    expect(film.frames.map(({ number }, frame) => (isMixed(frame) ? expected[frame] : number))).toEqual(
      expected,
    )

    const second = film.frames.find(
      ({ number }, frame) => frame > clipFrames + overlap && number! >= 2 * fps - 0.01,
    )!
    const beepAt = (time: number) => levelAt(film.channels[0]!, 1000, time, time + frameSeconds)
    expect(beepAt(second.time + frameSeconds)).toBeGreaterThan(beepAt(second.time - 2 * frameSeconds) + 20)
    const { integratedLufs } = loudnessOfChannels(film.channels, SOUND_RATE)
    expect(Math.abs(integratedLufs! + 14)).toBeLessThan(0.1)
  },
)
