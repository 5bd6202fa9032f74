/*
 * Builds the chain of audio nodes that one clip plays through and lets its parts be exchanged
 * while it stands. Sound runs from `sourceInputNode` through the equaliser stages to
 * `tailInputNode`, then through the effects worklet if there is one, and on through the left and
 * right gains to `outputGainNode`. The tail input is the fixed joint: equalisers are rewired
 * before it and effects after it, without touching the other half. Effects arrive asynchronously,
 * so `effectsKey` tells a finished load whether its list is still the wanted one.
 */
import { createLogger } from '@/base/logger'
import type { AudioEffectStage, AudioEqSettings } from '@/document/records'
import { audioEqListsEqual } from '@/document/values/audio-eq'
import { createEffectsNode, loadEffectsWorklet } from '../effects/effects-node'
import type { EffectsMessage } from '../effects/effects-worklet-messages'
import { EqStage } from './eq-stage'

const log = createLogger('ClipGraph')

interface StereoNode {
  input: GainNode
  /** Left, then right. */
  gains: readonly [AudioParam, AudioParam]
  output: ChannelMergerNode
}

/** Source, equalisers, effects, balance, output: what one sounding clip plays through. */
export class ClipGraph {
  readonly sourceInputNode: GainNode
  /** Starts at 0. */
  readonly outputGainNode: GainNode
  private readonly tailInputNode: GainNode
  private eqStages: EqStage[] = []
  private eqSettings: readonly AudioEqSettings[] = []
  private effects: AudioWorkletNode | null = null
  private readonly stereo: StereoNode
  /**
   * JSON of the list last asked for, not of what sounds. It starts as the text of an empty list,
   * so `setEffects([])` on a new graph changes nothing.
   */
  private effectsKey = '[]'
  private effectsSet: Promise<void> = Promise.resolve()
  private isDisposed = false

  private readonly context: BaseAudioContext

  constructor(destination: AudioNode) {
    const { context } = destination
    this.context = context
    this.sourceInputNode = new GainNode(context)
    this.tailInputNode = new GainNode(context)
    this.outputGainNode = new GainNode(context, { gain: 0 })
    this.outputGainNode.connect(destination)
    this.stereo = createStereoNode(context)
    this.stereo.output.connect(this.outputGainNode)
    this.wireEqualisers()
    this.wireTail()
  }

  setEqStages(stages: readonly AudioEqSettings[]): void {
    if (audioEqListsEqual(stages, this.eqSettings)) return
    this.eqSettings = stages
    // With an equal count the stages stay in place and take the new values themselves; another
    // count, say 2 after 1, builds them all anew.
    if (stages.length === this.eqStages.length) {
      this.eqStages.forEach((stage, index) => {
        stage.update(stages[index]!)
      })
      return
    }
    this.disconnectEqualisers()
    this.eqStages = stages.map((settings) => new EqStage(this.context, settings))
    this.wireEqualisers()
  }

  /** Settles once the effects sound; without their worklet the rest of the graph plays on. */
  setEffects(stages: readonly AudioEffectStage[]): Promise<void> {
    const key = JSON.stringify(stages)
    if (key !== this.effectsKey) {
      this.effectsKey = key
      this.effectsSet = this.changeEffects(stages, key)
    }
    return this.effectsSet
  }

  /** The linear gains of both sides. */
  get stereoParams(): StereoNode['gains'] {
    return this.stereo.gains
  }

  /** The mix of an effect over time; nothing until the effects sound. */
  effectParam(name: string): AudioParam | undefined {
    return this.effects?.parameters.get(name)
  }

  tellEffects(message: EffectsMessage): void {
    this.effects?.port.postMessage(message)
  }

  dispose(): void {
    this.isDisposed = true
    this.disconnectEqualisers()
    this.unwireTail()
    this.endEffects()
    this.stereo.output.disconnect()
    this.outputGainNode.disconnect()
  }

  private async changeEffects(stages: readonly AudioEffectStage[], key: string): Promise<void> {
    if (stages.length === 0) {
      this.endEffects()
      this.wireTail()
    } else if (this.effects) {
      this.tellEffects({ type: 'configure', effects: stages })
    } else {
      try {
        await loadEffectsWorklet(this.context)
      } catch (error) {
        log.warn('The audio effects could not be loaded', error)
        // The promise still resolves, and the tail keeps its direct way to the stereo input.
        return
      }
      // A later list may have come meanwhile.
      if (this.isDisposed || this.effectsKey !== key) return
      this.effects = createEffectsNode(this.context, stages)
      this.wireTail()
    }
  }

  private wireEqualisers(): void {
    let last: AudioNode = this.sourceInputNode
    for (const { input, output } of this.eqStages) {
      last.connect(input)
      last = output
    }
    last.connect(this.tailInputNode)
  }

  private disconnectEqualisers(): void {
    this.sourceInputNode.disconnect()
    for (const stage of this.eqStages) {
      stage.disconnect()
      // `EqStage.disconnect` leaves its output connected, so the link to the next stage or to the
      // tail is cut here.
      stage.output.disconnect()
    }
  }

  private wireTail(): void {
    // Old links go first: a direct one left beside the effects would mix the dry sound into the
    // processed one.
    this.unwireTail()
    const last = this.effects ? this.tailInputNode.connect(this.effects) : this.tailInputNode
    last.connect(this.stereo.input)
  }

  private unwireTail(): void {
    this.tailInputNode.disconnect()
    this.effects?.disconnect()
  }

  private endEffects(): void {
    this.tellEffects({ type: 'dispose' })
    // Has to happen while the field still holds the node; `unwireTail` cannot reach it once it is
    // null.
    this.effects?.disconnect()
    this.effects = null
  }
}

function createStereoNode(context: BaseAudioContext): StereoNode {
  // Two explicit channels with speaker rules copy a mono sound to both sides. Left as mono, it
  // would reach only the splitter's first output and the right side would be silent.
  const input = new GainNode(context, {
    channelCount: 2,
    channelCountMode: 'explicit',
    channelInterpretation: 'speakers',
  })
  const splitter = new ChannelSplitterNode(context, { numberOfOutputs: 2 })
  const left = new GainNode(context)
  const right = new GainNode(context)
  const output = new ChannelMergerNode(context, { numberOfInputs: 2 })
  input.connect(splitter)
  splitter.connect(left, 0)
  splitter.connect(right, 1)
  left.connect(output, 0, 0)
  right.connect(output, 0, 1)
  return { input, gains: [left.gain, right.gain], output }
}
