import { clampUnit } from '@/base/clamp'
import { useStore } from '@/base/use-store'
import { useRemovalOverlayStore } from '@/text/speech/removal'

const inClip = (ratio: number) => 100 * clampUnit(ratio)

/** What a removal that is being looked over would take out of the clip. */
export function RemovalOverlays({ itemId }: { itemId: string }) {
  const overlays = useStore(useRemovalOverlayStore, ({ overlaysByItemId }) => overlaysByItemId[itemId])
  if (!overlays) return null
  return (
    <span className="quobrix-removal-overlays">
      {overlays.flatMap(({ id, ranges }) =>
        ranges.map(({ startRatio, endRatio }) => {
          const width = inClip(endRatio) - inClip(startRatio)
          const key = `${id}:${startRatio}`
          return width > 0 ? (
            <span
              key={key}
              className="quobrix-removal-range"
              style={{ left: `${inClip(startRatio)}%`, width: `${width}%` }}
            />
          ) : null
        }),
      )}
      <span className="quobrix-removal-chips">
        {overlays.map(({ id, label, tone, progress }) => {
          const text = progress === undefined ? label : `${label} ${Math.round(progress * 100)} %`
          return (
            <span key={id} className="quobrix-removal-chip" data-tone={tone} title={text}>
              {text}
            </span>
          )
        })}
      </span>
    </span>
  )
}
