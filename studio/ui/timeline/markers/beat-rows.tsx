/*
 * Adds menu rows that put markers on the bars or beats of an audio clip by running a command, and
 * reports a failure as a notice.
 */
import { notices } from '@/base/notices'
import { errorText } from '@/base/text-error'
import type { TimelineItem } from '@/document/records'
import { runHandCommand } from '@/executor/core/hand-commands'
import { DropdownMenuSeparator } from '@/ui/kit/dropdown-menu'
import { useTranslate } from '@/ui/kit/use-translate'
import { MenuRow } from '../menu-row'

const ROWS = [
  { text: 'markBars', every: 'bar' },
  { text: 'markBeats', every: 'beat' },
] as const

/** Markers on the music of a clip. */
export function BeatRows({ item }: { item: TimelineItem }) {
  const translate = useTranslate()
  // Other clips, and audio without a media id, get neither rows nor separator.
  if (item.type !== 'audio' || !item.mediaId) return null
  return (
    <>
      {ROWS.map(({ text, every }) => (
        <MenuRow
          key={text}
          label={translate(`editor.audioAnalysis.${text}`)}
          onSelect={() => void markBeats(item.id, every)}
        />
      ))}
      <DropdownMenuSeparator />
    </>
  )
}

/**
 * Catches its own failures, because the menu does not wait for it and a rejection would go
 * unhandled.
 */
async function markBeats(itemId: string, every: 'bar' | 'beat'): Promise<void> {
  try {
    await runHandCommand('marker beats', { itemId, every })
  } catch (error) {
    notices.error(errorText(error as Error))
  }
}
