import type { EvaluationSession } from '@/animation/records'
import { getGpuEffect } from '@/document/core/effect-registry'
import type { EffectEntry } from '@/document/records'
import { effectLayerIds } from '@/document/values/effect-params'
import type { LayerResult, RenderContext } from '../records'

interface LayerInput {
  /** Null when the layer shows nothing. */
  picture: Promise<LayerResult | null>
  readers: number
  /** Inputs that its own effects wait for. */
  waitingOn: Set<string>
}

/** Of one stack at one frame, which its evaluation session stands for. */
const inputsOfPass = new WeakMap<EvaluationSession, Map<string, LayerInput>>()

/** The other layers that these effects read. */
export function layerInputIds(effects: readonly EffectEntry[]): string[] {
  const ids = effects.flatMap(({ enabled, effect }) => {
    const definition = enabled === false ? undefined : getGpuEffect(effect.gpuEffectType)
    return definition ? effectLayerIds(definition, effect.params) : []
  })
  return [...new Set(ids.filter((id) => id !== ''))]
}

/**
 * Runs `use` with the pictures of those layers. Each is drawn once for all that read it at the same time; one that reads
 * this layer itself, directly or through others, is left out.
 */
export async function withLayerInputs<Result>(
  ids: readonly string[],
  rctx: RenderContext,
  renderInput: (itemId: string, rctx: RenderContext) => Promise<LayerResult | null>,
  use: (pictureOf: (itemId: string) => OffscreenCanvas | undefined) => Promise<Result>,
): Promise<Result> {
  const { layerInputChain: chain = [] } = rctx
  const inputs = inputsOf(rctx)
  const own = inputs.get(chain.at(-1) ?? '')
  const pictures = new Map<string, OffscreenCanvas>()
  const taken: string[] = []
  try {
    for (const id of ids) {
      if (chain.includes(id) || waitsForAny(id, chain, inputs)) continue
      let input = inputs.get(id)
      if (!input) {
        const picture = renderInput(id, { ...rctx, layerInputChain: [...chain, id] })
        input = { picture, readers: 0, waitingOn: new Set() }
        inputs.set(id, input)
      }
      input.readers++
      taken.push(id)
      own?.waitingOn.add(id)
      const result = await input.picture
      own?.waitingOn.delete(id)
      if (result?.source) pictures.set(id, result.source)
    }
    return await use((id) => pictures.get(id))
  } finally {
    for (const id of taken) release(id, inputs, rctx)
  }
}

function waitsForAny(id: string, chain: readonly string[], inputs: ReadonlyMap<string, LayerInput>): boolean {
  const seen = new Set<string>()
  const open = [id]
  for (let next = open.pop(); next !== undefined; next = open.pop()) {
    if (seen.has(next)) continue
    seen.add(next)
    const waitingOn = inputs.get(next)?.waitingOn ?? []
    for (const other of waitingOn) {
      if (chain.includes(other)) return true
      open.push(other)
    }
  }
  return false
}

function release(id: string, inputs: Map<string, LayerInput>, { canvasPool }: RenderContext): void {
  const input = inputs.get(id)
  if (!input || --input.readers > 0) return
  inputs.delete(id)
  input.picture.then(
    (result) => {
      for (const canvas of result?.poolCanvases ?? []) canvasPool.release(canvas)
    },
    () => {},
  )
}

function inputsOf({ canvasSettings }: RenderContext): Map<string, LayerInput> {
  const session = canvasSettings.evaluationSession
  const inputs = (session && inputsOfPass.get(session)) ?? new Map<string, LayerInput>()
  if (session) inputsOfPass.set(session, inputs)
  return inputs
}
