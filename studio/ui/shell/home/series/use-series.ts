import { useEffect } from 'react'
import { notices } from '@/base/notices'
import { errorText } from '@/base/text-error'
import { useStore } from '@/base/use-store'
import type { SeriesRecord } from '@/creation/series/series-record'
import { SeriesStore } from '@/creation/series/series-store'

/** Loads the series of the workspace with the first view that asks. */
export function useSeries(): { series: readonly SeriesRecord[]; loaded: boolean } {
  const { series, loaded, load } = useStore(SeriesStore, (state) => state)
  useEffect(() => {
    load().catch((error: Error) => notices.error(errorText(error)))
  }, [load])
  return { series, loaded }
}
