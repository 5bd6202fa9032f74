import {
  ALL_FORMATS,
  BufferSource,
  BufferTarget,
  Input,
  Output,
  Quality,
  type VideoEncodingConfig,
  VideoSampleSource,
  WebMOutputFormat,
} from 'mediabunny'
import { expect, it } from 'vitest'
import type { ExportColorSpace } from '../records'
import { TEN_BIT_CODEC } from './codecs'
import { FrameSampleCapture } from './frame-capture'

function openCapture(colorSpace: ExportColorSpace, color: string) {
  const canvas = new OffscreenCanvas(16, 16)
  const context = canvas.getContext('2d', { alpha: false })!
  context.fillStyle = color
  context.fillRect(0, 0, 16, 16)
  return FrameSampleCapture({
    ...{ canvas, context, fps: 10, colorSpace, workingColorSpace: 'srgb' },
    renderer: { getLinearLight: () => null },
  })
}

it.each<[ExportColorSpace, string, number[]]>([
  ['srgb', '#808080', [128, 128, 128]],
  ['rec709', '#808080', [135, 135, 135]],
  ['display-p3', '#ff0000', [234, 51, 35]],
])('writes %s in its own values', async (colorSpace, color, expected) => {
  const sample = await openCapture(colorSpace, color).captureSample(3)
  expect([sample.timestamp, sample.duration]).toEqual([0.3, 0.1])
  const frame = sample.toVideoFrame()
  const pixels = new Uint8Array(frame.allocationSize())
  await frame.copyTo(pixels)
  const order = frame.format!.startsWith('BGR') ? [2, 1, 0] : [0, 1, 2]
  expect(order.map((channel) => pixels[channel])).toEqual(expected)
  frame.close()
  sample.close()
})

it.each<[ExportColorSpace, Partial<VideoEncodingConfig>, object]>([
  ['srgb', {}, { primaries: 'bt709', matrix: 'bt709' }],
  [
    'hdr-pq',
    { fullCodecString: TEN_BIT_CODEC },
    { primaries: 'bt2020', transfer: 'pq', matrix: 'bt2020-ncl' },
  ],
])('lets a film in %s tell its colours', async (colorSpace, config, expected) => {
  const target = new BufferTarget()
  const output = new Output({ format: new WebMOutputFormat(), target })
  const source = new VideoSampleSource({ codec: 'vp9', quality: new Quality('high'), ...config })
  output.addVideoTrack(source)
  await output.start()
  const sample = await openCapture(colorSpace, '#3366cc').captureSample(0)
  await source.add(sample)
  sample.close()
  await output.finalize()
  const input = new Input({ source: new BufferSource(target.buffer!), formats: ALL_FORMATS })
  const track = (await input.getPrimaryVideoTrack())!
  expect(await track.getColorSpace()).toMatchObject(expected)
})
