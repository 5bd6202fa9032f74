/*
 * Loads the series into SeriesStore and offers them as a submenu in order of name. A pick goes
 * through seriesRequestChips, and the caller gets the chips.
 */
import { Clapperboard } from 'lucide'
import { useEffect } from 'react'
import { compareNames } from '@/base/names'
import { useStore } from '@/base/use-store'
import type { RequestChips } from '@/creation/records'
import { seriesRequestChips } from '@/creation/series/series-episode'
import { SeriesStore } from '@/creation/series/series-store'
import {
  DropdownMenuItem,
  DropdownMenuSub,
  DropdownMenuSubContent,
  DropdownMenuSubTrigger,
} from '@/ui/kit/dropdown-menu'
import { createIcon } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'

const SeriesIcon = createIcon(Clapperboard, 'SeriesIcon')

/** Rows of the composer's menu; none while the workspace has no series. */
export function SeriesChooser({ onChoose }: { onChoose(chips: RequestChips): void }) {
  const translate = useTranslate()
  // The effect depends on `load` alone, so the new series that it brings do not start another
  // load.
  const { series, load } = useStore(SeriesStore, (state) => state)
  // The menu goes without them when they cannot be read.
  useEffect(() => void load().catch(() => {}), [load])
  // Holds before the first load is done as well; the submenu appears once the store has a series.
  if (series.length === 0) return null
  // toSorted works on a copy. The array belongs to the store, and sort would reorder it in place.
  return (
    <DropdownMenuSub>
      <DropdownMenuSubTrigger>
        <SeriesIcon />
        {translate('composer.chips.series')}
      </DropdownMenuSubTrigger>
      <DropdownMenuSubContent>
        {series
          .toSorted((a, b) => compareNames(a.name, b.name))
          .map((one) => (
            <DropdownMenuItem key={one.id} onSelect={() => onChoose(seriesRequestChips(one))}>
              {one.name}
            </DropdownMenuItem>
          ))}
      </DropdownMenuSubContent>
    </DropdownMenuSub>
  )
}
