import {
  MkvOutputFormat,
  NullTarget,
  Output,
  type VideoEncodingConfig,
  VideoSample,
  VideoSampleSource,
} from 'mediabunny'
import { retagH264Transfer } from './h264-transfer'

/** Browsers tag what they encode of a canvas as sRGB, which many players show darker than all other films. */
export function withFilmTags(config: VideoEncodingConfig): VideoEncodingConfig {
  return {
    ...config,
    onEncodedPacket(_, meta) {
      if (config.codec === 'avc') retagH264Transfer(meta)
      if (config.codec === 'vp8' || config.codec === 'vp9') retagContainerTransfer(meta)
    },
  }
}

/** Streams of these codecs name no transfer, so that only the container tells it. */
function retagContainerTransfer(meta: EncodedVideoChunkMetadata | undefined): void {
  const config = meta?.decoderConfig
  if (config?.colorSpace?.primaries !== 'bt709') return
  const { primaries, matrix, fullRange } = config.colorSpace
  config.colorSpace = { primaries, transfer: 'bt709', matrix, fullRange }
}

/**
 * Whether the encoder turns this canvas into BT.709, as films are watched, and says so in the film. Browsers differ in
 * it, by codec and by where the canvas lies. Only what they encoded tells.
 */
export async function encodesCanvasInBt709(
  canvas: OffscreenCanvas,
  config: VideoEncodingConfig,
): Promise<boolean> {
  let colors: VideoColorSpaceInit | undefined
  const source = new VideoSampleSource({
    ...config,
    onEncodedPacket(packet, meta) {
      config.onEncodedPacket?.(packet, meta)
      colors ??= meta?.decoderConfig?.colorSpace
    },
  })
  const output = new Output({ format: new MkvOutputFormat(), target: new NullTarget() })
  output.addVideoTrack(source)
  await output.start()
  const sample = new VideoSample(canvas, { timestamp: 0 })
  await source.add(sample).finally(() => sample.close())
  await output.finalize()
  return colors?.matrix === 'bt709' && colors.transfer === 'bt709' && colors.primaries === 'bt709'
}
