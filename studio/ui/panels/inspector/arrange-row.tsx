/*
 * Offers a button for each arrangement, and one more for arranging by hand, once at least two
 * suitable clips are given. A preset button puts the clips in order, reads the canvas size at the
 * click and applies the layout at once, while the dialog receives the same filtered clips and
 * applies its own result.
 */
import { Grip } from 'lucide'
import { useState } from 'react'
import type { ItemType, TimelineItem } from '@/document/records'
import { openTimelineCanvas } from '@/editing/keys/evaluation-context'
import { applyBentoLayout } from '@/editing/structure/layouts'
import { IconButton } from '@/ui/kit/button'
import { createIcon } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import { ArrangeDialog } from './arrange-dialog'
import { ARRANGEMENTS, type Arrangement, inArrangement } from './arrangements'
import { PropertyRow } from './property-rows'

const PICTURES: ReadonlySet<ItemType> = new Set(['video', 'image', 'composition', 'graphic', 'lottie'])

const ByHandIcon = createIcon(Grip, 'ArrangeByHandIcon')

/** Several pictures as tiles that share the canvas. */
export function ArrangeRow({ items }: { items: readonly TimelineItem[] }) {
  const translate = useTranslate()
  // The dialog is mounted only while this is true, so each opening starts with fresh tiles and the
  // auto preset.
  const [isByHand, setByHand] = useState(false)
  const pictures = items.filter(
    ({ type, transformParent }) => PICTURES.has(type) && !transformParent?.parentItemId,
  )
  // Has to stay below the hooks, which React needs to run in the same order on every render.
  if (pictures.length < 2) return null
  return (
    <PropertyRow label={translate('editor.inspector.arrange.label')}>
      {ARRANGEMENTS.map(({ preset, icon: Icon }) => {
        return (
          <IconButton
            icon={Icon}
            key={preset}
            variant="secondary"
            label={translate(`editor.inspector.arrange.${preset}`)}
            onClick={() => arrange(pictures, preset)}
          />
        )
      })}
      <IconButton
        icon={ByHandIcon}
        variant="secondary"
        label={translate('editor.inspector.arrange.byHand')}
        onClick={() => setByHand(true)}
      />
      {isByHand && <ArrangeDialog items={pictures} onClose={() => setByHand(false)} />}
    </PropertyRow>
  )
}

/**
 * Unlike the dialog, this passes neither tiles nor a column count.
 */
function arrange(pictures: readonly TimelineItem[], preset: Arrangement): void {
  const { width, height } = openTimelineCanvas()
  applyBentoLayout(inArrangement(pictures, preset), width, height, { preset })
}
