import type { Ref } from 'react'
import { useStore } from '@/base/use-store'
import { ItemsStore } from '@/document/core/items-store'
import { MarkersStore } from '@/document/core/markers-store'
import { MarkerFlags } from '../markers/marker-flags'
import { contentLayer } from '../viewport/timeline-view'
import { startScrub } from './scrub'
import './timeline-ruler.css'

export function TimelineRuler({ scaleRef }: { scaleRef: Ref<HTMLDivElement> }) {
  return (
    <div className="quobrix-timeline-ruler" data-timeline-ruler="" onPointerDown={startScrub}>
      <div className="quobrix-ruler-scale" ref={scaleRef} aria-hidden="true" />
      <div className="quobrix-ruler-content" ref={contentLayer}>
        <InOutRange />
        <MarkerFlags />
      </div>
    </div>
  )
}

/** With one point set, the other is the first or the last frame. */
function InOutRange() {
  const { inPoint, outPoint } = useStore(MarkersStore, (state) => state)
  const end = useStore(ItemsStore, (state) => state.maxItemEndFrame)
  if (inPoint === null && outPoint === null) return null
  const from = inPoint ?? 0
  const until = Math.max(from, outPoint ?? end)
  return (
    <div
      className="quobrix-in-out-range"
      data-has-in={inPoint !== null}
      data-has-out={outPoint !== null}
      style={{
        left: `calc(${from} * var(--timeline-percent-per-frame))`,
        width: `calc(${until - from} * var(--timeline-percent-per-frame))`,
      }}
    />
  )
}
