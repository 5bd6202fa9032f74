/*
 * Answers each message, a font file's bytes, with the result of readFontFace.
 */
import { workerScope } from '@/base/worker-scope'
import { readFontFace } from './read-font-face'

workerScope.addEventListener('message', async (event: MessageEvent<Uint8Array<ArrayBuffer>>) => {
  workerScope.postMessage(await readFontFace(event.data))
})
