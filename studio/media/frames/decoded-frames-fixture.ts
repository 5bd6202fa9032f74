/** For tests: counts the decoder's frames that nobody has closed. Call it before anything decodes. */
export function watchDecodedFrames(): { countOpen(): number } {
  const frames: VideoFrame[] = []
  const Decoder = globalThis.VideoDecoder
  globalThis.VideoDecoder = class extends Decoder {
    constructor({ output, error }: VideoDecoderInit) {
      super({
        output(frame) {
          frames.push(frame)
          output(frame)
        },
        error,
      })
    }
  }
  // A closed frame has no size.
  return { countOpen: () => frames.filter((frame) => frame.codedWidth > 0).length }
}
