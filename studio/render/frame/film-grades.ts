import { LruCache } from '@/base/lru-cache'
import type { EffectEntry } from '@/document/records'
import { buildGpuEffectList } from '@/effects/effect-list'
import { gradePixels, splitLutEffects } from '@/effects/lut'
import { type Bt709Grade, bakeBt709Grade } from '@/media/export/bt709-grade'
import type { RenderContext } from '../records'

/** A table takes the GPU as long as a frame of so many pixels. */
const TABLE_PIXELS = 512 * 1024
/** Each takes 6 MB. */
const MAX_GRADES = 8

/** By their effects; null for those that fit no table, `seen` for those that may change with the next frame. */
const grades = new LruCache<string, Bt709Grade | null | 'seen'>({ maxEntries: MAX_GRADES })

/** What colour corrections do to the planes of a film; null for other effects, and where it isn't worth a table. */
export async function filmGradeOf(
  effects: readonly EffectEntry[],
  { canvasSettings: { width, height }, effectsPipeline }: RenderContext,
): Promise<Bt709Grade | null> {
  const { baked, leftOut } = splitLutEffects(effects)
  if (leftOut.length > 0) return null
  const chain = buildGpuEffectList(baked, 0)
  const key = JSON.stringify(chain)
  const known = grades.get(key)
  if (known !== undefined && known !== 'seen') return known
  if (!known && width * height < TABLE_PIXELS) {
    grades.set(key, 'seen')
    return null
  }
  const engine = await effectsPipeline()
  await engine?.prepare(chain)
  const grade = engine && bakeBt709Grade((pixels) => gradePixels(engine, chain, pixels))
  grades.set(key, grade)
  return grade
}
