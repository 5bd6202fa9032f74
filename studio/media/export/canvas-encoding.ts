import {
  MkvOutputFormat,
  NullTarget,
  Output,
  type VideoEncodingConfig,
  VideoSample,
  VideoSampleSource,
} from 'mediabunny'

/**
 * Whether the encoder turns this canvas into BT.709, as films are watched. Browsers do so with one in graphics memory,
 * but write one in plain memory in BT.601. Only what they encoded tells.
 */
export async function encodesCanvasInBt709(
  canvas: OffscreenCanvas,
  config: VideoEncodingConfig,
): Promise<boolean> {
  let matrix: string | null | undefined
  const source = new VideoSampleSource({
    ...config,
    onEncodedPacket: (_, meta) => {
      matrix ??= meta?.decoderConfig?.colorSpace?.matrix
    },
  })
  const output = new Output({ format: new MkvOutputFormat(), target: new NullTarget() })
  output.addVideoTrack(source)
  await output.start()
  const sample = new VideoSample(canvas, { timestamp: 0 })
  await source.add(sample).finally(() => sample.close())
  await output.finalize()
  return matrix === 'bt709'
}
