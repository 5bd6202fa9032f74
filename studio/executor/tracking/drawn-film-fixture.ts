import {
  AudioSample,
  AudioSampleSource,
  BufferTarget,
  CanvasSource,
  Mp4OutputFormat,
  Output,
  QUALITY_HIGH,
} from 'mediabunny'
import { context2D } from '@/base/canvas-pool'
import type { Size } from '@/base/geometry'
import { seededRandom } from '@/base/seeded-random'

/** For tests: a film of what is drawn for each frame, on request with a sound in one channel. */
export async function makeDrawnFilm(
  { width, height, fps, frames }: Size & { fps: number; frames: number },
  draw: (context: OffscreenCanvasRenderingContext2D, frame: number) => void,
  sound?: { samples: Float32Array<ArrayBuffer>; sampleRate: number },
): Promise<File> {
  const target = new BufferTarget()
  const output = new Output({ format: new Mp4OutputFormat(), target })
  const canvas = new OffscreenCanvas(width, height)
  const context = context2D(canvas)
  const picture = new CanvasSource(canvas, { codec: 'avc', quality: QUALITY_HIGH, keyFrameInterval: 1 })
  output.addVideoTrack(picture, { frameRate: fps })
  const heard = sound && new AudioSampleSource({ codec: 'pcm-s16' })
  if (heard) output.addAudioTrack(heard)
  await output.start()
  if (heard) {
    const { samples: data, sampleRate } = sound
    const sample = new AudioSample({ data, format: 'f32', sampleRate, numberOfChannels: 1, timestamp: 0 })
    await heard.add(sample)
    sample.close()
    heard.close()
  }
  for (let frame = 0; frame < frames; frame++) {
    draw(context, frame)
    await picture.add(frame / fps, 1 / fps)
  }
  await output.finalize()
  return new File([target.buffer!], 'film.mp4', { type: 'video/mp4' })
}

/** Bright and dark discs all over a field, the same for a seed. */
export function drawSpots(
  context: OffscreenCanvasRenderingContext2D,
  { x, y, width, height }: Size & { x: number; y: number },
  seed: number,
  size = 12,
): void {
  const random = seededRandom(seed)
  context.fillStyle = '#707070'
  context.fillRect(x, y, width, height)
  context.save()
  context.beginPath()
  context.rect(x, y, width, height)
  context.clip()
  const count = (3 * width * height) / size ** 2 / 4
  for (let spot = 0; spot < count; spot++) {
    const light = Math.round(random() * 255)
    context.fillStyle = `rgb(${light} ${light} ${light})`
    context.beginPath()
    context.arc(x + random() * width, y + random() * height, (0.3 + random() * 0.5) * size, 0, 2 * Math.PI)
    context.fill()
  }
  context.restore()
}
