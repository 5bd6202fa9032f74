import { lossAfterWork, requestCachedDevice } from '@/gpu/device'

let progress: string | null = null

export function noteRendered(percent: number): void {
  if (percent >= 1) progress = `${Math.floor(percent)} % rendered`
}

export function noteChecked(frames: number): void {
  progress = `${frames} ${frames === 1 ? 'frame' : 'frames'} checked`
}

/** Answers once the GPU has done what it was given so far; a render or check that runs tells how far it is. */
export async function awaitProgress(): Promise<string | null> {
  const device = await requestCachedDevice()
  if (device) await lossAfterWork(device)
  return progress
}
