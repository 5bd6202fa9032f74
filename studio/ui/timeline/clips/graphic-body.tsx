import type { GraphicItem } from '@/document/records'

/** While a graphic is being made, its beats stand where they will be. */
export function GraphicBody({ item: { pending, durationInFrames } }: { item: GraphicItem }) {
  const beats = pending?.beats ?? []
  if (beats.length === 0) return null
  return (
    <div
      className="quobrix-clip-pending"
      style={{ paddingInlineStart: `${(100 * beats[0]!.frame) / durationInFrames}%` }}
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
