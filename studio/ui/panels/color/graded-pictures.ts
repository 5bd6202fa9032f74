/*
 * Draws small pictures with a list of effects applied and hands them out as object URLs. The hook
 * waits until the effects rest, then puts the drawing into a queue shared by the whole module,
 * since the tiles also share one effects pipeline. Each URL lives until its source or effects
 * change or the component goes.
 */
import { useEffect, useState } from 'react'
import { context2D } from '@/base/canvas-pool'
import type { Size } from '@/base/geometry'
import { createLogger } from '@/base/logger'
import { tileFit } from '@/document/compositions/composition-rules'
import type { EffectEntry } from '@/document/records'
import { buildGpuEffectList } from '@/effects/effect-list'
import { EffectsPipeline } from '@/effects/pipeline'
import { requestCachedDevice } from '@/gpu/device'
import { loadTileImage } from './tile-images'

/** A drag changes the grade many times before it rests. */
const DRAW_AFTER_MS = 120
export const GRADED_TILE: Size = { width: 192, height: 108 }

const log = createLogger('GradedPictures')

let queue: Promise<unknown> = Promise.resolve()
let pipeline: EffectsPipeline | null = null

/** One at a time; a failure is the caller's and holds up nobody else. */
export function queueTileRender<T>(render: () => Promise<T>): Promise<T> {
  // The caller receives the failure through `result`, while the queue holds a caught version of
  // it. The tail therefore never rejects, and the next task starts once this one has settled.
  const result = queue.then(render)
  queue = result.catch(() => {})
  return result
}

/** The address of the picture with these effects; null until it is drawn, and without any effect or GPU. */
export function useGradedPicture(
  source: string | OffscreenCanvas | null,
  effects: readonly EffectEntry[],
): string | null {
  const [url, setUrl] = useState<string | null>(null)
  // Compared as text, a new array with equal effects does not start another drawing.
  const wanted = JSON.stringify(effects)
  useEffect(() => {
    const entries: EffectEntry[] = JSON.parse(wanted)
    if (!source || entries.length === 0) return
    let drawn: string | null = null
    let isWanted = true
    const draw = async () => {
      // Asked before drawing, to skip work that went stale in the queue, and again afterwards, so
      // that no URL is made after the cleanup that would revoke it.
      const picture = isWanted && (await drawGradedPicture(source, entries))
      if (!isWanted || !picture) return
      drawn = URL.createObjectURL(picture)
      setUrl(drawn)
    }
    // Changes at 0, 50 and 100 ms lead to one drawing, queued at about 220 ms.
    const timer = setTimeout(
      () => queueTileRender(draw).catch((error) => log.warn('A graded picture could not be drawn', error)),
      DRAW_AFTER_MS,
    )
    return () => {
      isWanted = false
      clearTimeout(timer)
      if (drawn) URL.revokeObjectURL(drawn)
      setUrl(null)
    }
  }, [source, wanted])
  return url
}

async function drawGradedPicture(
  source: string | OffscreenCanvas,
  effects: readonly EffectEntry[],
): Promise<Blob | null> {
  const picture = typeof source === 'string' ? await loadTileImage(source) : source
  const effectsPipeline = await openPipeline()
  if (!picture || !effectsPipeline) return null
  const tile = new OffscreenCanvas(GRADED_TILE.width, GRADED_TILE.height)
  const context = context2D(tile)
  const { x, y, width, height } = tileFit(tile, picture, 'cover', 1)
  context.drawImage(picture, x, y, width, height)
  const chain = buildGpuEffectList(effects, 0)
  await effectsPipeline.prepare(chain)
  const graded = effectsPipeline.applyEffectsToCanvas(tile, chain)
  if (!graded) return null
  // Replaces every pixel. With the usual blending, the ungraded picture would show through where
  // the graded one is transparent.
  context.globalCompositeOperation = 'copy'
  context.drawImage(graded, 0, 0)
  return tile.convertToBlob({ type: 'image/webp', quality: 0.9 })
}

/** The one of all tiles; another after the device was lost. */
async function openPipeline(): Promise<EffectsPipeline | null> {
  const device = await requestCachedDevice()
  // There is a wait between this comparison and the assignment, so calls must come one at a time,
  // as the queue ensures.
  if (pipeline?.getDevice() !== device) {
    pipeline?.destroy()
    pipeline = device && (await EffectsPipeline.create())
  }
  return pipeline
}
