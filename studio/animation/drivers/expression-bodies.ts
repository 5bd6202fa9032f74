import { LruCache } from '@/base/lru-cache'
import type { ExpressionSandbox } from './expression-sandbox'

const MOST_BODIES = 256
const FIRST_REST_MS = 1000

let generation = -1
let nextSlot = 0
/** The body that the sandbox keeps under each slot, the least recently used first. */
const slotOfBody = new Map<string, number>()
let freeSlots: number[] = []

/** The slot of a compiled body, or what is wrong with it. */
export function defineExpressionBody(sandbox: ExpressionSandbox, body: string): number | string {
  if (sandbox.generation !== generation) {
    generation = sandbox.generation
    nextSlot = 0
    slotOfBody.clear()
    freeSlots = []
  }
  const known = slotOfBody.get(body)
  if (known !== undefined) {
    slotOfBody.delete(body)
    slotOfBody.set(body, known)
    return known
  }
  const [oldest] = slotOfBody
  if (oldest && slotOfBody.size >= MOST_BODIES) {
    sandbox.call('forget', [oldest[1]])
    slotOfBody.delete(oldest[0])
    freeSlots.push(oldest[1])
  }
  const slot = freeSlots.pop() ?? nextSlot++
  const defined = sandbox.call('define', [body, slot])
  if (!defined.ok) {
    freeSlots.push(slot)
    return defined.message
  }
  slotOfBody.set(body, slot)
  return slot
}

const tired = new LruCache<string, { until: number; restMs: number }>({ maxEntries: MOST_BODIES })

/** An expression that ran out of its allowance rests, longer each time, or it would hold up every frame. */
export function runUnlessTired<Answer extends { ok: boolean }>(
  sandbox: ExpressionSandbox,
  body: string,
  run: () => Answer,
): Answer | null {
  const rest = tired.get(body)
  if (rest && performance.now() < rest.until) return null
  const before = sandbox.generation
  const answer = run()
  if (sandbox.generation !== before) {
    const restMs = rest ? rest.restMs * 2 : FIRST_REST_MS
    tired.set(body, { until: performance.now() + restMs, restMs })
  } else if (rest && answer.ok) tired.delete(body)
  return answer
}
