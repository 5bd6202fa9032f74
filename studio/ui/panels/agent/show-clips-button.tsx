/*
 * A button that selects those of the given items that are still in the document and moves playback
 * to where the earliest of them starts.
 */
import { Crosshair } from 'lucide'
import { useStore } from '@/base/use-store'
import { ItemsStore } from '@/document/core/items-store'
import { PlaybackStore } from '@/document/core/playback-store'
import { SelectionStore } from '@/document/core/selection-store'
import { IconButton } from '@/ui/kit/button'
import { createIcon } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'

const ShowIcon = createIcon(Crosshair, 'ShowIcon')

/** Selects the clips of a step, and goes to the first of them. */
export function ShowClipsButton({ ids, title }: { ids: readonly string[]; title: string }) {
  const translate = useTranslate()
  const hasClips = useStore(ItemsStore, ({ itemById }) => ids.some((id) => itemById.has(id)))
  // The click handler counts on at least one clip, since Math.min of nothing is Infinity.
  if (!hasClips) return null
  const show = () => {
    const { itemById } = ItemsStore.getState()
    const clips = ids.flatMap((id) => itemById.get(id) ?? [])
    SelectionStore.getState().selectItems(clips.map(({ id }) => id))
    // The earliest on the timeline, not the first in ids: clips that start at 120, 45 and 300 lead
    // to frame 45.
    PlaybackStore.getState().setCurrentFrame(Math.min(...clips.map(({ from }) => from)))
  }
  return <IconButton icon={ShowIcon} label={translate('agentPanel.steps.show', { title })} onClick={show} />
}
