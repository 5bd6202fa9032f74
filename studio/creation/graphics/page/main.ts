/*
 * Waits for a message with a port from the parent window, loads the scene it describes, and from
 * then on draws a frame for each request that comes in on that port. Answers go back the same way:
 * first `loaded` or `failed`, then `drawn`, `lost` or `failed` for a request.
 */
import { messageOf } from '@quobrix/agent-core/message-of'
import type { PageAnswer, PageFrameRequest, SessionInput } from '../page-messages'
import { drawSceneFrame } from './draw-frame'
import { PaintTimeoutError } from './element-capture'
import { loadScenePage } from './load-scene'

/** Anyone may open this page; a scene runs only where it has an origin of its own, without rights. */
if (self.origin === 'null') addEventListener('message', receiveScene)

function receiveScene({ source, data, ports: [port] }: MessageEvent<SessionInput>): void {
  if (source !== parent || !port) return
  // From here on no further message can start a second scene in this page.
  removeEventListener('message', receiveScene)
  void serveScene(data, port)
}

async function serveScene(input: SessionInput, port: MessagePort): Promise<void> {
  const answer = (message: PageAnswer, transfer: Transferable[] = []) => port.postMessage(message, transfer)
  const fail = (error: unknown) =>
    answer({
      type: 'failed',
      message: messageOf(error),
      isSceneFault: !(error instanceof PaintTimeoutError),
    })
  try {
    const scene = await loadScenePage(input)
    // Set before `loaded` goes out, and setting `onmessage` also starts the port.
    port.onmessage = async ({ data }: MessageEvent<PageFrameRequest>) => {
      try {
        const { image, boxes } = await drawSceneFrame(scene, data)
        // A lost capture outranks both a finished image and an error.
        if (await scene.capture.wasLost()) answer({ type: 'lost' })
        else answer({ type: 'drawn', image, ...(boxes && { boxes }) }, [image])
      } catch (error) {
        if (await scene.capture.wasLost()) answer({ type: 'lost' })
        else fail(error)
      }
    }
    answer({ type: 'loaded' })
  } catch (error) {
    fail(error)
  }
}
