import { lossAfterWork, requestCachedDevice } from '@/gpu/device'

let renderedPercent: number | null = null

export function noteRendered(percent: number): void {
  renderedPercent = percent
}

/** Answers once the GPU has done what it was given so far; a render that runs tells how far it is. */
export async function awaitProgress(): Promise<number | null> {
  const device = await requestCachedDevice()
  if (device) await lossAfterWork(device)
  return renderedPercent
}
