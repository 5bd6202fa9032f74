import type { Translate } from '@/base/translate'
import type { Marker } from '@/document/records'

/** Its own label, else its number in time. */
export function markerName(marker: Pick<Marker, 'label'>, number: number, translate: Translate): string {
  return marker.label || translate('timeline.overview.marker', { number })
}
