/*
 * Gives the worker's reader one good animation and two bad texts at once, and expects the width of
 * the first and null for the others.
 */
import { readLottieInWorker } from '@/storage/intake/lottie-reader'
import type { StudioCheck } from './expression-checks'

const ANIMATION = { v: '5.7.4', fr: 30, ip: 0, op: 60, w: 512, h: 256, layers: [] }
/**
 * A width far beyond any picture, and 200,000 nested brackets that are never closed.
 */
const HOSTILE = [JSON.stringify({ ...ANIMATION, w: 1e308 }), '['.repeat(200_000)]

/** Whether Lottie files are read off the page, and hostile ones refused there. */
export async function lottieReaderChecks(): Promise<StudioCheck[]> {
  const read = (text: string) => readLottieInWorker(new TextEncoder().encode(text).buffer)
  // `Promise.all` keeps the order, so the first answer belongs to the good animation.
  const [info, ...refused] = await Promise.all([JSON.stringify(ANIMATION), ...HOSTILE].map(read))
  return [
    { name: 'reader: Lottie read in a worker', ok: info?.width === 512, detail: JSON.stringify(info) },
    {
      name: 'reader: hostile Lottie refused',
      ok: refused.every((answer) => answer === null),
      detail: refused.map((answer) => JSON.stringify(answer)).join(', '),
    },
  ]
}
