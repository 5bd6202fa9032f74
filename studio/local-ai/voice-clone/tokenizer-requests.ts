/*
 * Sends tokenizer work to another context and turns the answering messages back into promises. A
 * bridge on the global object takes precedence; otherwise a hidden iframe is opened at the first
 * request and reused. `PendingTokenizerRequests` holds one callback for each open request, and the
 * window's message listener settles them by id.
 */
import { resolveBrowserAssetUrl } from './asset-address'
import {
  TOKENIZER_SANDBOX_SOURCE,
  type TokenizerAction,
  type TokenizerOutcome,
  type TokenizerRequest,
  type TokenizerResponse,
  type TokenizerResult,
} from './tokenizer-messages'

declare global {
  /** Set by a worker, which has no page for a frame. */
  var __quobrixStudioMossTokenizerBridge: ((action: TokenizerAction) => Promise<TokenizerResult>) | undefined
}

const FRAME_ID = 'zedo-doduru-tokenizer-sandbox-frame'

/** Requests whose answers are still to come. */
export class PendingTokenizerRequests {
  private readonly waiting = new Map<string, (outcome: TokenizerOutcome) => void>()
  private count = 0

  constructor(private readonly failure: string) {}

  send(action: TokenizerAction, post: (request: TokenizerRequest) => void): Promise<TokenizerResult> {
    // The counter keeps ids apart when several requests start within the same millisecond.
    const requestId = `tokenizer-${Date.now()}-${++this.count}`
    return new Promise((resolve, reject) => {
      // Registered before posting, so that an answer finds its callback however soon it arrives.
      this.waiting.set(requestId, (response) => {
        if (response.ok) resolve(response.data)
        else reject(new Error(response.error || this.failure))
      })
      post({ source: TOKENIZER_SANDBOX_SOURCE, type: 'request', requestId, ...action })
    })
  }

  /** The tokenizer itself stopped. */
  fail(): void {
    for (const settle of this.waiting.values()) settle({ ok: false, error: '' })
    this.waiting.clear()
  }

  /** Whatever is no answer to one of the requests changes nothing. */
  settle(response: TokenizerResponse | null): void {
    if (response?.source !== TOKENIZER_SANDBOX_SOURCE || response.type !== 'response') return
    // An unknown id is ignored, and deleting the entry afterwards means a second answer to the
    // same request has no effect.
    this.waiting.get(response.requestId)?.(response)
    this.waiting.delete(response.requestId)
  }
}

const pending = new PendingTokenizerRequests('Tokenizer sandbox request failed.')
/**
 * Holds the promise, not the element, so that callers arriving during the load share one frame.
 */
let frame: Promise<HTMLIFrameElement> | null = null

/** Asks the tokenizer, which works in a frame or a worker of its own. */
export async function postTokenizerSandboxRequest(action: TokenizerAction): Promise<TokenizerResult> {
  const bridge = globalThis.__quobrixStudioMossTokenizerBridge
  if (bridge) return bridge(action)
  const { contentWindow } = await ensureTokenizerSandboxFrame()
  if (!contentWindow) throw new Error('Tokenizer sandbox iframe is not ready.')
  // The target origin keeps the request from being delivered if the frame shows a page of another
  // origin.
  return pending.send(action, (request) => contentWindow.postMessage(request, location.origin))
}

function ensureTokenizerSandboxFrame(): Promise<HTMLIFrameElement> {
  frame ??= openFrame().catch((error) => {
    // Forgetting the failed attempt lets the next request open a new frame; otherwise each later
    // one would get the same rejection.
    frame = null
    throw error
  })
  return frame
}

async function openFrame(): Promise<HTMLIFrameElement> {
  if (!('document' in globalThis)) {
    throw new Error('Tokenizer sandbox requires a browser document context.')
  }
  const element = document.createElement('iframe')
  element.id = FRAME_ID
  element.src = resolveBrowserAssetUrl('tokenizer-sandbox.html')
  element.style.cssText =
    'position:fixed;left:-9999px;top:-9999px;width:1px;height:1px;opacity:0;pointer-events:none;border:0'
  const loaded = new Promise<void>((resolve, reject) => {
    element.onload = () => {
      // `contentDocument` is null when the loaded page is not of this origin, so a load event
      // alone does not prove success.
      if (element.contentDocument) return resolve()
      // The browser's own page stands there, and answers nothing.
      element.remove()
      reject(new Error('Failed to load tokenizer sandbox iframe.'))
    }
  })
  window.addEventListener('message', ({ data, source }: MessageEvent<TokenizerResponse | null>) => {
    // Other windows can post here too, so only messages from this very frame reach the pending
    // requests.
    if (source === element.contentWindow) pending.settle(data)
  })
  ;(document.body ?? document.documentElement).append(element)
  await loaded
  return element
}
