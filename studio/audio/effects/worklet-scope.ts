interface WorkletProcessor {
  readonly port: MessagePort
}

interface WorkletScope {
  readonly sampleRate: number
  /** The context's sample at which the block that is processed begins. */
  readonly currentFrame: number
  readonly AudioWorkletProcessor: new () => WorkletProcessor
  registerProcessor(
    name: string,
    processor: new (
      options: AudioWorkletNodeOptions,
    ) => WorkletProcessor & {
      process(
        inputs: Float32Array[][],
        outputs: Float32Array[][],
        parameters: Record<string, Float32Array>,
      ): boolean
    },
  ): void
}

/** The global object of an audio worklet, typed by what its processors use of it. */
export const workletScope = globalThis as unknown as WorkletScope
