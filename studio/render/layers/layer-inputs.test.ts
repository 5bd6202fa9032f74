/*
 * Tests `withLayerInputs` on small graphs of layers whose pictures are just ids. The fake drawing
 * calls `withLayerInputs` again for each input, so sharing and circles show in the resulting
 * strings, and a mock counts the released canvases.
 */
import { expect, it, vi } from 'vitest'
import type { RenderContext } from '../records'
import { withLayerInputs } from './layer-inputs'

type Picture = OffscreenCanvas & { id: string }

/** Layers whose effects read others; each answers what it saw. */
function openLayers(reads: Record<string, string[]>) {
  const release = vi.fn()
  // Every draw spreads this context and so shares one session object, by which parallel draws find
  // each other's inputs.
  const rctx = {
    canvasSettings: { evaluationSession: {} },
    canvasPool: { release },
  } as unknown as RenderContext
  const drawn: string[] = []
  const draw = async (id: string, context: RenderContext): Promise<Picture> => {
    const seen = await withLayerInputs(
      reads[id] ?? [],
      context,
      async (input, inner) => {
        const source = await draw(input, inner)
        return { source, poolCanvases: [source] }
      },
      async (pictureOf) =>
        (reads[id] ?? []).map((input) => (pictureOf(input) as Picture | undefined)?.id ?? '-'),
    )
    drawn.push(id)
    // Reads as what the layer saw: `a(map)`, or `self(-)` where an input was left out.
    return { id: seen.length > 0 ? `${id}(${seen})` : id } as Picture
  }
  const drawLayer = async (id: string) => (await draw(id, { ...rctx, layerInputChain: [id] })).id
  return { drawLayer, drawn, release }
}

it('draws a layer once for all that read it at the same time, and gives its canvas back', async () => {
  const { drawLayer, drawn, release } = openLayers({ a: ['map'], b: ['map'] })
  expect(await Promise.all([drawLayer('a'), drawLayer('b')])).toEqual(['a(map)', 'b(map)'])
  expect(drawn.filter((id) => id === 'map')).toHaveLength(1)
  // The release hangs on the picture's promise, so it comes a microtask later.
  await Promise.resolve()
  expect(release).toHaveBeenCalledOnce()
})

it('ends circles, also those of layers that are drawn side by side', async () => {
  const { drawLayer } = openLayers({ self: ['self'], a: ['b'], b: ['c'], c: ['b'], d: ['c'] })
  expect(await drawLayer('self')).toBe('self(-)')
  // `b` and `c` read each other, and timing decides where the circle is cut, so only the start of
  // each string is checked.
  const pictures = await Promise.all([drawLayer('a'), drawLayer('d')])
  expect(pictures[0]).toMatch(/^a\(b/)
  expect(pictures[1]).toMatch(/^d\(c/)
})
