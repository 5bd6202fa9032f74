import type { Size } from '@/base/geometry'
import { LruCache } from '@/base/lru-cache'
import type { EffectEntry } from '@/document/records'
import { outputScale } from '@/document/values/output-scale'
import { gaussianBlur, gaussianFalloff } from '@/effects/blur/square-blurs'
import { buildGpuEffectList } from '@/effects/effect-list'
import { gradePixels, splitLutEffects } from '@/effects/lut'
import { type Bt709Grade, bakeBt709Grade, gradeBt709 } from '@/media/export/bt709-grade'
import type { RenderContext } from '../records'
import { blurFilm, canBlurFilm } from './film-blur'

/** Each takes 2 MB. */
const MAX_GRADES = 8

/** By their effects; null for those that fit no table. */
const grades = new LruCache<string, Bt709Grade | null>({ maxEntries: MAX_GRADES })

/** Changes the planes of a film in their place. */
export type FilmEffect = (planes: Uint8Array<ArrayBuffer>, size: Size) => void

/** Colour corrections and soft blurs, one after the other; null when there are others. */
export async function filmEffectsOf(
  effects: readonly EffectEntry[],
  rctx: RenderContext,
): Promise<FilmEffect[] | null> {
  const steps: FilmEffect[] = []
  let rest = effects.filter(({ enabled }) => enabled !== false)
  while (rest.length > 0) {
    const blurAt = rest.findIndex(({ effect }) => effect.gpuEffectType === gaussianBlur.id)
    const colors = blurAt < 0 ? rest : rest.slice(0, blurAt)
    const step = colors.length > 0 ? await gradeOf(colors, rctx) : blurOf(rest[0]!, rctx)
    if (!step) return null
    steps.push(step)
    rest = rest.slice(colors.length || 1)
  }
  return steps
}

async function gradeOf(
  effects: readonly EffectEntry[],
  { effectsPipeline }: RenderContext,
): Promise<FilmEffect | null> {
  const { baked, leftOut } = splitLutEffects(effects)
  if (leftOut.length > 0) return null
  const chain = buildGpuEffectList(baked, 0)
  const key = JSON.stringify(chain)
  let grade = grades.get(key)
  if (grade === undefined) {
    const engine = await effectsPipeline()
    await engine?.prepare(chain)
    grade = engine && bakeBt709Grade((pixels) => gradePixels(engine, chain, pixels))
    grades.set(key, grade)
  }
  const table = grade
  return table && ((planes, size) => gradeBt709(planes, size, table))
}

function blurOf(entry: EffectEntry, { canvasSettings }: RenderContext): FilmEffect | null {
  const [blur] = buildGpuEffectList([entry], 0, outputScale(canvasSettings).uniform)
  const falloff = gaussianFalloff(blur!.params)
  if (canvasSettings.colorBlending !== 'linear' || !canBlurFilm(falloff)) return null
  return (planes, size) => blurFilm(planes, size, falloff)
}
