import { createStore } from '@/base/store'
import { type ResultPlace, storedResultId, type VisionJobState } from '@/storage/workspace/vision-format'

const VisionStateStore = createStore<{ states: Readonly<Record<string, VisionJobState>> }>(() => ({
  states: {},
}))

/** Where the work on a clip stands; undefined until somebody asked for it. */
export function visionJobState(job: ResultPlace): VisionJobState | undefined {
  return VisionStateStore.getState().states[storedResultId(job)]
}

export function setVisionJobState(job: ResultPlace, state: VisionJobState): VisionJobState {
  VisionStateStore.setState(({ states }) => ({ states: { ...states, [storedResultId(job)]: state } }))
  return state
}

/** Work that failed or was stopped begins again where a clip still needs it. */
export function forgetVisionFailure(job: ResultPlace): void {
  if (visionJobState(job)?.state !== 'failed') return
  VisionStateStore.setState(({ states: { [storedResultId(job)]: _failed, ...states } }) => ({ states }))
}

/** Whoever needs a result again asks for it anew. */
export function forgetVisionResults(): void {
  VisionStateStore.setState(({ states }) => ({
    states: Object.fromEntries(Object.entries(states).filter(([, { state }]) => state !== 'ready')),
  }))
}

/** Answers the end of the watch. */
export function subscribeVisionJobs(listener: () => void): () => void {
  return VisionStateStore.subscribe(listener)
}
