/**
 * Reduces the renderer name that WebGL reports to a short family name, and keeps the first result
 * in a module variable for later calls.
 */
const MAKERS = ['nvidia', 'amd', 'intel', 'apple']

let family: string | undefined

/** The family of the graphics card, as `nvidia` or `apple-m2-max`; asked for once. */
export function gpuRendererInfo(): string {
  family ??= readFamily()
  return family
}

function readFamily(): string {
  try {
    // Without WebGL this is null, so the next line throws and the answer becomes `unknown`.
    const context = new OffscreenCanvas(1, 1).getContext('webgl')!
    const names = context.getExtension('WEBGL_debug_renderer_info')
    const renderer = names ? String(context.getParameter(names.UNMASKED_RENDERER_WEBGL)) : ''
    context.getExtension('WEBGL_lose_context')?.loseContext()
    return gpuFamily(renderer)
  } catch {
    return 'unknown'
  }
}

export function gpuFamily(renderer: string): string {
  // `Apple M2 Max` gives `apple-m2-max`. For a plain `Apple M1` the second group is undefined and
  // gets filtered out, which leaves `apple-m1`.
  const chip = /Apple (M\d+)(?: (Pro|Max|Ultra))?/.exec(renderer)
  if (chip) return ['apple', chip[1], chip[2]].filter(Boolean).join('-').toLowerCase()
  const name = renderer.toLowerCase()
  return MAKERS.find((maker) => name.includes(maker)) ?? 'other'
}
