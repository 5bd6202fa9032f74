import { loadWorklet } from '../effects/load-worklet'
import { STRETCH_WORKLET, type StretchSettings } from './stretch-messages'
import workletUrl from './time-stretch.worklet?worker&url'

export function loadStretchWorklet(context: BaseAudioContext): Promise<void> {
  return loadWorklet(context, workletUrl)
}

/** A source that plays at another tempo or pitch; the worklet must be loaded. Its port takes a `StretchMessage`. */
export function createStretchNode(context: BaseAudioContext, settings: StretchSettings): AudioWorkletNode {
  return new AudioWorkletNode(context, STRETCH_WORKLET, {
    numberOfInputs: 0,
    outputChannelCount: [2],
    processorOptions: settings,
  })
}
