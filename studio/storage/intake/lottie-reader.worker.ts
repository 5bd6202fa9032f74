/*
 * Answers each message of file bytes with the facts and losses of its animation, or with null if
 * reading fails. Plain JSON is treated as an archive of one entry, so both kinds take the same
 * path.
 */
import { readBoundedArchive } from '@/assets/archive'
import { workerScope } from '@/base/worker-scope'
import { inlineDotLottieImages, orderDotLottieAnimations, readLottieInfo } from './lottie-info'
import { lottieLosses } from './lottie-losses'
import type { LottieReading } from './lottie-reader'

workerScope.addEventListener('message', (event: MessageEvent<Uint8Array>) => {
  workerScope.postMessage(readLottie(event.data))
})

function readLottie(bytes: Uint8Array): LottieReading | null {
  try {
    const entries = isArchive(bytes) ? readBoundedArchive(bytes) : new Map([['', bytes]])
    const path = isArchive(bytes) ? orderDotLottieAnimations(entries)[0] : ''
    if (path === undefined) return null
    const animation = JSON.parse(new TextDecoder().decode(entries.get(path)))
    const info = readLottieInfo(animation)
    if (!info) return null
    // Must come before the losses are gathered, or pictures that the archive holds would be
    // reported as missing.
    inlineDotLottieImages(animation, entries)
    return { ...info, leftOut: lottieLosses(animation) }
  } catch {
    return null
  }
}

function isArchive([first, second]: Uint8Array): boolean {
  return first === 0x50 && second === 0x4b
}
