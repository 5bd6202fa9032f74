import type { AudioEffectStage } from '@/document/records'
import workletUrl from './audio-effects-processor.worklet?worker&url'
import { EFFECTS_WORKLET } from './effects-worklet-messages'
import { loadWorklet } from './load-worklet'

export function loadEffectsWorklet(context: BaseAudioContext): Promise<void> {
  return loadWorklet(context, workletUrl)
}

/** The node that runs a clip's effects; the worklet must be loaded. Its port takes an `EffectsMessage`. */
export function createEffectsNode(
  context: BaseAudioContext,
  effects: readonly AudioEffectStage[],
): AudioWorkletNode {
  return new AudioWorkletNode(context, EFFECTS_WORKLET, {
    outputChannelCount: [2],
    processorOptions: { effects },
  })
}
