import type { AudioEffectStage } from '@/document/records'
import workletUrl from './audio-effects-processor.worklet?worker&url'
import { EFFECTS_WORKLET } from './effects-worklet-messages'

const loadedContexts = new WeakMap<BaseAudioContext, Promise<void>>()

/** Loads the worklet into a context, once. */
export function loadEffectsWorklet(context: BaseAudioContext): Promise<void> {
  let loading = loadedContexts.get(context)
  if (!loading) {
    loading = context.audioWorklet.addModule(workletUrl)
    loadedContexts.set(context, loading)
    loading.catch(() => loadedContexts.delete(context))
  }
  return loading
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
