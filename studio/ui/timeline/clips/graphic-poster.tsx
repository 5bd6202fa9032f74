/*
 * Draws one still of the graphic and tiles it over the clip. An effect renders it and holds it as
 * an object URL; when an input changes or the clip goes, the cleanup stops the drawing, takes the
 * picture away and revokes the URL. Nothing is shown before the still is ready or while filmstrips
 * are off.
 */
import { useEffect, useState } from 'react'
import { createLogger } from '@/base/logger'
import { StudioSettingsStore } from '@/base/settings'
import { useStore } from '@/base/use-store'
import type { GraphicItem } from '@/document/records'
import { graphicFrameAt } from '@/render/layers/graphic-time'

const log = createLogger('GraphicPoster')

/** How the graphic looks a second in, repeated over the clip. */
export function GraphicPoster({ item, fps }: { item: GraphicItem; fps: number }) {
  const showFilmstrips = useStore(StudioSettingsStore, (state) => state.showFilmstrips)
  const { scene, values, from, durationInFrames } = item
  // A clip shorter than a second takes its last frame: 20 frames at 30 fps give min(19, 30) = 19.
  const frame = graphicFrameAt(item, from + Math.min(durationInFrames - 1, Math.round(fps)), fps)
  const [url, setUrl] = useState<string>()
  useEffect(() => {
    if (!showFilmstrips) return
    const ending = new AbortController()
    let drawn: string | undefined
    const draw = async () => {
      const { scenePoster } = await import('@/creation/graphics/graphic-frames')
      const { projectId } = scene
      const picture = await scenePoster({ projectId, scene, frame, values }, ending.signal)
      // The cleanup has already run by then, so a URL made now would never be revoked.
      if (ending.signal.aborted) return
      drawn = URL.createObjectURL(picture)
      setUrl(drawn)
    }
    draw().catch((error) => ending.signal.aborted || log.debug(`No poster of ${scene.name}`, error))
    return () => {
      ending.abort()
      setUrl(undefined)
      if (drawn) URL.revokeObjectURL(drawn)
    }
  }, [showFilmstrips, scene, frame, values])
  return url ? (
    <div className="quobrix-clip-tiles" data-graphic-thumbnail style={{ backgroundImage: `url("${url}")` }} />
  ) : null
}
