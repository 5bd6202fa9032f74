/*
 * Answers the generation requests of the studio with one fixed picture. The model list offers
 * `MODEL`, an order is noted in `paid` and is answered as completed at once, and the picture is
 * then fetched as output 0. A test can read `paid` to see how often it was charged.
 */
import type { IncomingMessage, ServerResponse } from 'node:http'
import { buffer } from 'node:stream/consumers'
import type { Connect } from 'vite'

export const PICTURE = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAACAAAAASCAIAAAC1qksFAAAAH0lEQVR42mMwSJhAU8QwasGoBaMWjFowasGoBfSwAAB4QYgfAeDhWQAAAABJRU5ErkJggg==',
  'base64',
)

/** Sells one picture, and leaves all other requests to `otherwise`. */
export function generationService(otherwise: Connect.SimpleHandleFunction) {
  /** What it was paid for, by operation id. */
  const paid: (string | undefined)[] = []
  // Method and address must match exactly, query included; a request with another `limit` goes to
  // `otherwise`.
  async function handle(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const answer = (data: unknown) => {
      response.writeHead(200, { 'Content-Type': 'application/json' }).end(JSON.stringify(data))
    }
    const view = {
      id: 'one',
      modelId: 'image.harbour',
      modality: 'image',
      status: 'completed',
      createdAt: new Date(),
      outputs: [{ index: 0, kind: 'image', contentType: 'image/png' }],
    }
    switch (`${request.method} ${request.url}`) {
      case 'GET /api/generations/models':
        return answer({ rateCardVersion: '1', models: [MODEL] })
      case 'GET /api/generations?limit=40':
        return answer([])
      case 'POST /api/generations':
        // The body is read to its end although nothing in it is used, so that the order is
        // answered only once it has fully arrived.
        await buffer(request)
        paid.push(request.headers['idempotency-key']?.toString())
        return answer(view)
      case 'GET /api/generations/one':
        return answer(view)
      case 'GET /api/generations/one/outputs/0':
        response.writeHead(200, { 'Content-Type': 'image/png' }).end(PICTURE)
        return
      default:
        return otherwise(request, response)
    }
  }
  return { paid, handle }
}

const MODEL = {
  id: 'image.harbour',
  modality: 'image',
  name: 'Harbour',
  vendor: 'Quay Labs',
  tier: 'standard',
  description: 'Quick pictures.',
  output: { kind: 'image' },
  prompt: { maxLength: 2000 },
  params: [],
  inputs: [],
  pricing: { unit: 'item', rate: 4 },
}
