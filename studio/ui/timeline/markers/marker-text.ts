/*
 * Builds the short texts about markers: the tooltip of a flag and the line for one trigger. Both
 * gather their parts in a fixed order, with gaps where something is missing, and one helper drops
 * the gaps and joins the rest.
 */
import type { Translate } from '@/base/translate'
import type { Marker, MarkerTrigger, TimelineItem } from '@/document/records'

const DEFAULT_ZOOM = 1.2

export function markerTooltip(marker: Marker, name: string, translate: Translate): string {
  const count = marker.triggers?.length ?? 0
  return joined([
    name,
    marker.clipId && translate('timeline.markers.onClip'),
    count > 0 && translate('timeline.markers.triggerCount', { count }),
    marker.note,
  ])
}

/** What a trigger does, how, and to which layer. */
export function describeMarkerTrigger(
  trigger: MarkerTrigger,
  itemById: { get(id: string): TimelineItem | undefined },
  translate: Translate,
): string {
  const layer = itemById.get(trigger.itemId)
  return joined([
    translate(`timeline.markers.kind.${trigger.kind}`),
    triggerDetail(trigger, translate),
    layer ? layer.label : translate('timeline.markers.missingLayer'),
  ])
}

function triggerDetail(
  { kind, scale = DEFAULT_ZOOM, beat, emphasis = 'primary' }: MarkerTrigger,
  translate: Translate,
): string | undefined {
  // Rounded because 1.15 * 100 is 114.99999999999999 in floating point.
  if (kind === 'zoom') return `${Math.round(scale * 100)}%`
  if (kind === 'beat') return beat
  if (kind === 'emphasis') return translate(`timeline.markers.tier.${emphasis}`)
  return undefined
}

/**
 * Empty strings fall out along with false and undefined, so an empty note leaves no stray dot at
 * the end.
 */
function joined(parts: readonly (string | false | undefined)[]): string {
  return parts.filter(Boolean).join(' · ')
}
