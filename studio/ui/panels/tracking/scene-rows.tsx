/*
 * Offers to split a clip at its scene changes, by a fast method or by one that uses a local model.
 * The rows appear only for clips that play their film forwards, since a found time must lead to
 * one frame. While a search runs for the clip, a disabled row takes the place of the submenu, so a
 * second one cannot be started from here.
 */
import { useEffect, useState } from 'react'
import type { TimelineItem } from '@/document/records'
import { findComparingModel } from '@/local-ai/descriptions/before-after'
import {
  DropdownMenuSeparator,
  DropdownMenuSub,
  DropdownMenuSubContent,
  DropdownMenuSubTrigger,
} from '@/ui/kit/dropdown-menu'
import { useTranslate } from '@/ui/kit/use-translate'
import { fileSizeText } from '@/ui/panels/export/file-size'
import { MenuRow } from '@/ui/timeline/menu-row'
import { isLookingForScenes, playsFilmForwards, splitAtSceneChanges } from './footage-actions'

/** Cuts a clip where its film shows another shot. */
export function SceneRows({ item }: { item: TimelineItem }) {
  // Called before the early return, because hooks must run in the same order on every render.
  const translate = useTranslate()
  if (!playsFilmForwards(item)) return null
  return (
    <>
      {isLookingForScenes(item.id) ? (
        <MenuRow label={translate('timeline.contextMenu.detectingScenes')} disabled onSelect={() => {}} />
      ) : (
        <DropdownMenuSub>
          <DropdownMenuSubTrigger>
            {translate('timeline.contextMenu.detectScenesAndSplit')}
          </DropdownMenuSubTrigger>
          <DropdownMenuSubContent>
            <MenuRow
              label={translate('timeline.contextMenu.detectScenesFast')}
              onSelect={() => void splitAtSceneChanges(item.id, 'histogram')}
            />
            <CheckedRow clipId={item.id} />
          </DropdownMenuSubContent>
        </DropdownMenuSub>
      )}
      <DropdownMenuSeparator />
    </>
  )
}

/** There only where the model can run. */
function CheckedRow({ clipId }: { clipId: string }) {
  const translate = useTranslate()
  // Starts as null, so the row is absent until the lookup has found a model, and stays absent if
  // it finds none.
  const [model, setModel] = useState<Awaited<ReturnType<typeof findComparingModel>>>(null)
  // Asked once per mount. The void keeps the promise from being returned to React, which expects a
  // cleanup function or nothing.
  useEffect(() => void findComparingModel().then(setModel), [])
  if (!model) return null
  const action = translate('timeline.contextMenu.detectScenesAi', { model: model.name })
  // Used only when something is still to be downloaded; with 0 missing bytes the label is the
  // action alone.
  const size = fileSizeText(model.missingBytes)
  return (
    <MenuRow
      label={
        model.missingBytes > 0 ? translate('timeline.contextMenu.withDownload', { action, size }) : action
      }
      onSelect={() => void splitAtSceneChanges(clipId, 'adaptive')}
    />
  )
}
