import { AudioEffectChain } from './effect-chain'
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
  private parameters: Record<string, Float32Array> = {}
  private unheardRight = new Float32Array(0)
  private isDisposed = false

  constructor(options: AudioWorkletNodeOptions) {
    super()
    this.chain = new AudioEffectChain(workletScope.sampleRate, options.processorOptions?.effects)
    this.port.onmessage = ({ data }: MessageEvent<EffectsMessage>) => {
      if (data.type === 'configure') this.chain.configure(data.effects)
      else if (data.type === 'dispose') this.isDisposed = true
      else this.chain.seek(data.clipSample)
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
    const right = outputs[0]?.[1] ?? this.scratch(left.length)
    const inLeft = inputs[0]?.[0]
    if (inLeft) {
      left.set(inLeft)
      right.set(inputs[0]?.[1] ?? inLeft)
    } else {
      left.fill(0)
      right.fill(0)
    }
    this.parameters = parameters
    this.chain.process(left, right, left.length, this.mixOf)
    return true
  }

  /** A value below 0 leaves the stage at its own mix. */
  private readonly mixOf = (stageIndex: number): number | Float32Array | undefined => {
    const values = this.parameters[EFFECT_MIX_PARAMETERS[stageIndex]!]
    if (!values || values[0]! < 0) return undefined
    return values.length === 1 ? values[0] : values
  }

  private scratch(length: number): Float32Array {
    if (this.unheardRight.length < length) this.unheardRight = new Float32Array(length)
    return this.unheardRight
  }
}

workletScope.registerProcessor(EFFECTS_WORKLET, AudioEffectsProcessor)
