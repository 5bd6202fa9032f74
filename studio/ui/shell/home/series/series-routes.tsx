/*
 * Takes the series id from the address for the series page, and passes on the list route.
 */
import { useParams } from '@tanstack/react-router'
import { SeriesPageOf } from './series-page'

export { SeriesListRoute } from './series-list'

export function SeriesRoute() {
  return <SeriesPageOf seriesId={useParams({ from: '/home/projects/series/$seriesId' }).seriesId} />
}
