import { createSHA256 } from 'hash-wasm'
import { workerScope } from '@/base/worker-scope'

/** Takes a file, answers `{ hash }`; an unreadable file gets an answer without one. */
workerScope.addEventListener('message', async (event: MessageEvent<Blob>) => {
  try {
    const hasher = await createSHA256()
    const reader = event.data.stream().getReader()
    for (let part = await reader.read(); !part.done; part = await reader.read()) hasher.update(part.value)
    workerScope.postMessage({ hash: hasher.digest('hex') })
  } catch (error) {
    workerScope.postMessage({ error: (error as Error).message })
  }
})
