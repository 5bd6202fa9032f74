import { readBoundedArchive } from '@/assets/archive'
import { workerScope } from '@/base/worker-scope'
import { type LottieInfo, orderDotLottieAnimations, readLottieInfo } from './lottie-info'

workerScope.addEventListener('message', (event: MessageEvent<Uint8Array>) => {
  workerScope.postMessage(readLottie(event.data))
})

function readLottie(bytes: Uint8Array): LottieInfo | null {
  try {
    const animation = isArchive(bytes) ? firstAnimation(bytes) : bytes
    return animation ? readLottieInfo(new TextDecoder().decode(animation)) : null
  } catch {
    return null
  }
}

function firstAnimation(archive: Uint8Array): Uint8Array | undefined {
  const entries = readBoundedArchive(archive)
  const [path] = orderDotLottieAnimations(entries)
  return path === undefined ? undefined : entries.get(path)
}

function isArchive([first, second]: Uint8Array): boolean {
  return first === 0x50 && second === 0x4b
}
