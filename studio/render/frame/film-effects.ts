import type { RgbUnit } from '@/base/color'
import type { Rect, Size } from '@/base/geometry'
import { LruCache } from '@/base/lru-cache'
import { giveBackBytes } from '@/base/spare-bytes'
import type { EffectEntry } from '@/document/records'
import { outputScale } from '@/document/values/output-scale'
import { gaussianBlur, gaussianFalloff } from '@/effects/blur/square-blurs'
import { buildGpuEffectList } from '@/effects/effect-list'
import { gradePixels, splitLutEffects } from '@/effects/lut'
import type { EffectChainEntry } from '@/effects/records'
import { vignette } from '@/effects/stylize/film'
import { bt709Planes } from '@/media/export/bt709-frame'
import { type Bt709Grade, bakeBt709Grade, gradeBt709 } from '@/media/export/bt709-grade'
import type { RenderContext } from '../records'
import { blurFilm, canBlurFilm } from './film-blur'
import { mixFilms } from './film-mixing'
import { darkenEdges } from './film-vignette'

/** Those whose result hangs on the place of a pixel. */
const SPATIAL = [gaussianBlur.id, vignette.id]
/** Each takes 2 MB. */
const MAX_GRADES = 8

/** By their effects; null for those that fit no table. */
const grades = new LruCache<string, Bt709Grade | null>({ maxEntries: MAX_GRADES })

/** Changes the planes of a film in their place; `shown` is what they hold of the frame. */
export type FilmEffect = (planes: Uint8Array<ArrayBuffer>, size: Size, shown: Rect) => void

/** Colour corrections, vignettes and soft blurs, one after the other; null when there are others. */
export async function filmEffectsOf(
  effects: readonly EffectEntry[],
  rctx: RenderContext,
  mayBlur: boolean,
): Promise<FilmEffect[] | null> {
  const steps: FilmEffect[] = []
  let rest = effects.filter(({ enabled }) => enabled !== false)
  while (rest.length > 0) {
    const next = rest.findIndex(({ effect }) => SPATIAL.includes(effect.gpuEffectType))
    const colors = next < 0 ? rest : rest.slice(0, next)
    const step = colors.length > 0 ? await gradeOf(colors, rctx) : spatialEffectOf(rest[0]!, rctx, mayBlur)
    if (!step) return null
    steps.push(step)
    rest = rest.slice(colors.length || 1)
  }
  return steps
}

/** A colour over all of the picture. */
export function tinting({ color, share }: { color: RgbUnit; share: number }): FilmEffect {
  return (planes, size) => {
    const box = { x: 0, y: 0, ...size }
    const plain = bt709Planes(color, size)
    mixFilms({ planes, ...size }, { planes: plain, box, place: box, opacity: share })
    giveBackBytes(plain)
  }
}

async function gradeOf(effects: readonly EffectEntry[], rctx: RenderContext): Promise<FilmEffect | null> {
  const table = await bakeEffects(effects, [], grades, rctx, bakeBt709Grade)
  return table && ((planes, size) => gradeBt709(planes, size, table))
}

/** What `bake` makes of colour corrections and of the effects with these names; null when there are others. */
export async function bakeEffects<Table>(
  effects: readonly EffectEntry[],
  others: readonly string[],
  /** Those that were baked before. */
  tables: LruCache<string, Table | null>,
  { effectsPipeline }: RenderContext,
  bake: (grade: (pixels: ImageData) => ImageData | null) => Table | null,
): Promise<Table | null> {
  const { leftOut } = splitLutEffects(effects)
  if (!leftOut.every(({ effect }) => others.includes(effect.gpuEffectType))) return null
  const chain = buildGpuEffectList(effects, 0)
  const key = JSON.stringify(chain)
  const known = tables.get(key)
  if (known !== undefined) return known
  const engine = await effectsPipeline()
  await engine?.prepare(chain)
  let isGraded = false
  const table =
    engine &&
    bake((pixels) => {
      const graded = gradePixels(engine, chain, pixels)
      isGraded = graded !== null
      return graded
    })
  // After a lost device the next frame may have one again.
  if (isGraded) tables.set(key, table)
  return table
}

function spatialEffectOf(
  entry: EffectEntry,
  { canvasSettings }: RenderContext,
  mayBlur: boolean,
): FilmEffect | null {
  const [{ type, params }] = buildGpuEffectList([entry], 0, outputScale(canvasSettings).uniform) as [
    EffectChainEntry,
  ]
  if (type === vignette.id) {
    return (planes, size, shown) => darkenEdges(planes, size, shown, canvasSettings, params)
  }
  const falloff = gaussianFalloff(params)
  if (!mayBlur || canvasSettings.colorBlending !== 'linear' || !canBlurFilm(falloff)) return null
  return (planes, size) => blurFilm(planes, size, falloff)
}
