/*
 * Runs a chain of audio effects on the audio thread, steered by messages from the port. The
 * process method copies the input to the output, and the chain then works on it in place. A start
 * order may bring earlier sound along: the calls before the start frame share the work of feeding
 * it to the chain, and meanwhile the input goes out untouched.
 */
import { AudioEffectChain, EFFECT_BLOCK, type RunUp } from './effect-chain'
import { EFFECT_MIX_PARAMETERS, EFFECTS_WORKLET, type EffectsMessage } from './effects-worklet-messages'
import { workletScope } from './worklet-scope'

class AudioEffectsProcessor extends workletScope.AudioWorkletProcessor {
  static readonly parameterDescriptors = EFFECT_MIX_PARAMETERS.map((name) => ({
    name,
    defaultValue: -1,
    minValue: -1,
    maxValue: 1,
    automationRate: 'a-rate',
  }))

  private readonly chain: AudioEffectChain
  /** What the chain takes in before the context's sample at which it begins. */
  private runUp: { work: Generator<void, void>; blocks: number; startFrame: number } | null = null
  private parameters: Record<string, Float32Array> = {}
  private unheardRight = new Float32Array(0)
  private isDisposed = false

  constructor(options: AudioWorkletNodeOptions) {
    super()
    this.chain = new AudioEffectChain(workletScope.sampleRate, options.processorOptions?.effects)
    this.port.onmessage = ({ data }: MessageEvent<EffectsMessage>) => {
      if (data.type === 'configure') this.chain.configure(data.effects)
      else if (data.type === 'dispose') this.isDisposed = true
      else if (data.startTime === undefined) this.chain.seek(data.clipSample)
      else this.beginAt(data.startTime, data)
    }
  }

  process(
    inputs: Float32Array[][],
    outputs: Float32Array[][],
    parameters: Record<string, Float32Array>,
  ): boolean {
    if (this.isDisposed) return false
    const left = outputs[0]?.[0]
    if (!left) return true
    // The chain needs two sides; with a mono output the right one goes to a buffer that is not
    // heard.
    const right = outputs[0]?.[1] ?? this.scratch(left.length)
    const inLeft = inputs[0]?.[0]
    if (inLeft) {
      left.set(inLeft)
      right.set(inputs[0]?.[1] ?? inLeft)
    } else {
      left.fill(0)
      right.fill(0)
    }
    // mixOf reads this field while the chain runs, so it has to be set first.
    this.parameters = parameters
    const first = this.takeIn(left.length)
    if (first === 0) this.chain.process(left, right, left.length, this.mixOf)
    else if (first < left.length) {
      this.parameters = fromSample(parameters, first)
      this.chain.process(left.subarray(first), right.subarray(first), left.length - first, this.mixOf)
    }
    return true
  }

  private beginAt(
    startTime: number,
    { clipSample, runUp = {} }: { clipSample: number; runUp?: RunUp },
  ): void {
    const samples = (runUp.lesson?.[0].length ?? 0) + (runUp.heard?.[0].length ?? 0)
    // listen is a generator, so the chain hears nothing until takeIn asks for a step. The extra
    // block is there because lesson and heard are cut up separately: 129 samples of each make 4
    // blocks, but 258 together count as 3.
    this.runUp = {
      work: this.chain.listen(runUp, clipSample),
      blocks: Math.ceil(samples / EFFECT_BLOCK) + 1,
      startFrame: Math.round(startTime * workletScope.sampleRate),
    }
  }

  /** Goes on with the run-up, evenly until it is due, and answers the first sample of this block that is to be processed. */
  private takeIn(length: number): number {
    if (!this.runUp) return 0
    const { work, blocks, startFrame } = this.runUp
    const ahead = startFrame - workletScope.currentFrame
    const isDue = ahead < length
    // With 10 blocks to go and 512 frames ahead in blocks of 128, four calls remain, and they do
    // 3, 3, 2 and 2 steps. The block that holds the start runs whatever is left at once.
    const steps = isDue ? Number.POSITIVE_INFINITY : Math.ceil(blocks / Math.floor(ahead / length))
    for (let step = 0; step < steps; step++) if (work.next().done) break
    this.runUp.blocks = Math.max(0, blocks - steps)
    if (!isDue) return length
    this.runUp = null
    // A start that has already passed gives a negative number, and the whole block is processed.
    return Math.max(0, ahead)
  }

  /** A value below 0 leaves the stage at its own mix. */
  private readonly mixOf = (stageIndex: number): number | Float32Array | undefined => {
    const values = this.parameters[EFFECT_MIX_PARAMETERS[stageIndex]!]
    // The first value decides for the whole block.
    if (!values || values[0]! < 0) return undefined
    return values.length === 1 ? values[0] : values
  }

  private scratch(length: number): Float32Array {
    if (this.unheardRight.length < length) this.unheardRight = new Float32Array(length)
    return this.unheardRight
  }
}

/** What is left of a block; steady values come as one. */
function fromSample(parameters: Record<string, Float32Array>, first: number): Record<string, Float32Array> {
  return Object.fromEntries(
    Object.entries(parameters).map(([name, values]) => [
      name,
      values.length === 1 ? values : values.subarray(first),
    ]),
  )
}

workletScope.registerProcessor(EFFECTS_WORKLET, AudioEffectsProcessor)
