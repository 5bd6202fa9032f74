import { Grip } from 'lucide'
import { useState } from 'react'
import type { ItemType, TimelineItem } from '@/document/records'
import { openTimelineCanvas } from '@/editing/keys/evaluation-context'
import { applyBentoLayout } from '@/editing/structure/layouts'
import { Button } from '@/ui/kit/button'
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
  const [isByHand, setByHand] = useState(false)
  const pictures = items.filter(
    ({ type, transformParent }) => PICTURES.has(type) && !transformParent?.parentItemId,
  )
  if (pictures.length < 2) return null
  const byHandName = translate('editor.inspector.arrange.byHand')
  return (
    <PropertyRow label={translate('editor.inspector.arrange.label')}>
      {ARRANGEMENTS.map(({ preset, icon: Icon }) => {
        const name = translate(`editor.inspector.arrange.${preset}`)
        return (
          <Button
            key={preset}
            variant="secondary"
            size="icon-xs"
            aria-label={name}
            data-tooltip={name}
            onClick={() => arrange(pictures, preset)}
          >
            <Icon />
          </Button>
        )
      })}
      <Button
        variant="secondary"
        size="icon-xs"
        aria-label={byHandName}
        data-tooltip={byHandName}
        onClick={() => setByHand(true)}
      >
        <ByHandIcon />
      </Button>
      {isByHand && <ArrangeDialog items={pictures} onClose={() => setByHand(false)} />}
    </PropertyRow>
  )
}

function arrange(pictures: readonly TimelineItem[], preset: Arrangement): void {
  const { width, height } = openTimelineCanvas()
  applyBentoLayout(inArrangement(pictures, preset), width, height, { preset })
}
