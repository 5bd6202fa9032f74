/*
 * Runs the tokenizer in its own context, either an iframe or a worker, and answers the requests
 * posted to it. Each message is checked, handled synchronously by `answer`, and replied to under
 * its request id. Loaded tokenizers stay in `processors` by model key, so a model has to be loaded
 * before text can be encoded with it.
 */
import { messageOf } from '@quobrix/agent-core/message-of'
import { decodeBase64 } from '@/base/base64'
import { workerScope } from '@/base/worker-scope'
import { loadSentencePiece } from './sentencepiece'
import {
  TOKENIZER_SANDBOX_SOURCE,
  type TokenizerOutcome,
  type TokenizerRequest,
  type TokenizerResponse,
  type TokenizerResult,
} from './tokenizer-messages'

/**
 * Decides both which sender check applies and where responses go.
 */
const isFrame = 'document' in globalThis
const processors = new Map<string, (text: string) => number[]>()

workerScope.addEventListener('message', ({ data, source, origin }: MessageEvent<TokenizerRequest | null>) => {
  if (data?.source !== TOKENIZER_SANDBOX_SOURCE || data.type !== 'request') return
  // A frame listens to its parent page alone. A worker's messages carry no such window or origin,
  // so the check is skipped there.
  if (isFrame && (source !== window.parent || origin !== location.origin)) return
  const { requestId } = data
  const respond = (outcome: TokenizerOutcome) => {
    const response: TokenizerResponse = {
      source: TOKENIZER_SANDBOX_SOURCE,
      type: 'response',
      requestId,
      ...outcome,
    }
    if (isFrame) window.parent.postMessage(response, location.origin)
    else workerScope.postMessage(response)
  }
  try {
    respond({ ok: true, data: answer(data) })
  } catch (error) {
    // An error is sent back as text, so the request on the other side is rejected instead of
    // waiting on.
    respond({ ok: false, error: messageOf(error) })
  }
})

function answer(request: TokenizerRequest): TokenizerResult {
  if (request.action === 'loadTokenizer') {
    ensureProcessor(request.modelKey, request.tokenizerBase64)
    return true
  }
  if (request.action === 'encodeText') return ensureProcessor(request.modelKey)(request.text ?? '')
  throw new Error(`Unsupported tokenizer sandbox action: ${(request as { action: string }).action}`)
}

function ensureProcessor(modelKey: string, tokenizerBase64?: string): (text: string) => number[] {
  const known = processors.get(modelKey)
  // Loading a known key again returns the existing processor without decoding the new bytes, so
  // different model contents need a different key.
  if (known) return known
  if (!tokenizerBase64) throw new Error(`Tokenizer model is not loaded: ${modelKey}`)
  const processor = loadSentencePiece(decodeBase64(tokenizerBase64))
  processors.set(modelKey, processor)
  return processor
}
