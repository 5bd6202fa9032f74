/*
 * Fills a graphic clip with its poster once it has a scene and nothing is pending, otherwise with
 * the titles of its planned beats, or with nothing.
 */
import { firstOf } from '@/base/known-entries'
import type { GraphicItem } from '@/document/records'
import { GraphicPoster } from './graphic-poster'

/** While a graphic is being made, its beats stand where they will be. */
export function GraphicBody({ item, fps }: { item: GraphicItem; fps: number }) {
  const { pending, durationInFrames, scene } = item
  const beats = pending?.beats ?? []
  if (!pending && scene) return <GraphicPoster item={item} fps={fps} />
  if (beats.length === 0) return null
  // In a clip of 100 frames, beats at 20 and 60 leave 20% free and then share the rest as 40 to
  // 40.
  return (
    <div
      className="quobrix-clip-pending"
      style={{ paddingInlineStart: `${(100 * firstOf(beats).frame) / durationInFrames}%` }}
    >
      {beats.map(({ frame, title }, at) => (
        <span
          key={frame}
          className="quobrix-clip-pending-beat"
          style={{ flexGrow: (beats[at + 1]?.frame ?? durationInFrames) - frame }}
          title={title}
        >
          {title}
        </span>
      ))}
    </div>
  )
}
