/*
 * Answers each request with its reading; the pixel buffer of a successful one is transferred
 * rather than copied, a refusal has none.
 */
import { workerScope } from '@/base/worker-scope'
import type { EnvironmentRequest } from './environment'
import { readEnvironmentFile } from './read-environment'

workerScope.addEventListener('message', (event: MessageEvent<EnvironmentRequest>) => {
  const { bytes, thumbnail } = event.data
  const reading = readEnvironmentFile(bytes, { thumbnail })
  workerScope.postMessage(reading, reading.ok ? [reading.image.data.buffer as ArrayBuffer] : [])
})
