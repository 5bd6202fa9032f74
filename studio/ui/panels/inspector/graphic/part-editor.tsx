import type { GraphicPartOverride } from '@quobrix/agent-core/graphics/parts'
import { useSyncExternalStore } from 'react'
import type { TextIn } from '@/base/translate'
import type { GraphicPart } from '@/creation/graphics/scene-parts'
import type { GraphicItem } from '@/document/records'
import { partBoxCache } from '@/render/layers/part-box-cache'
import { useTranslate } from '@/ui/kit/use-translate'
import { ColorControlRow } from '../property-fields'
import { NumberFieldRow, PropertyRow } from '../property-rows'
import { LiveTextField } from './live-text-field'
import { partChanges } from './part-changes'

interface PartNumber {
  field: 'x' | 'y' | 'scale' | 'rotation' | 'opacity'
  label: TextIn<'editor.graphicParts'>
  /** What the part has without a change. */
  fallback: number
  /** Shown number over stored one. */
  factor: number
  unit: string
  min: number
  max: number
}

const NUMBERS: readonly PartNumber[] = [
  { field: 'x', label: 'x', fallback: 0, factor: 1, unit: 'px', min: -20_000, max: 20_000 },
  { field: 'y', label: 'y', fallback: 0, factor: 1, unit: 'px', min: -20_000, max: 20_000 },
  { field: 'scale', label: 'scale', fallback: 1, factor: 100, unit: '%', min: 1, max: 5000 },
  { field: 'rotation', label: 'rotation', fallback: 0, factor: 1, unit: '°', min: -3600, max: 3600 },
  { field: 'opacity', label: 'opacity', fallback: 1, factor: 100, unit: '%', min: 0, max: 100 },
]

/** What is changed by hand on one part. */
export function PartEditor({ item, part }: { item: GraphicItem; part: GraphicPart }) {
  const translate = useTranslate()
  const { preview, commit, cancel } = partChanges(item.id, part.id)
  const override: GraphicPartOverride = item.parts?.[part.id] ?? {}
  const shown = useSyncExternalStore(partBoxCache.subscribe, () =>
    partBoxCache.latest(item.id, item.scene.revision)?.find(({ id }) => id === part.id),
  )
  const textOf = (key: TextIn<'editor.graphicParts'>) => translate(`editor.graphicParts.${key}`)
  return (
    <>
      {part.text !== undefined && (
        <PropertyRow label={textOf('text')}>
          <LiveTextField
            label={textOf('text')}
            value={override.text ?? part.text}
            onLiveChange={(text) => preview({ text })}
            onCommit={(text) => commit({ text: text === part.text ? null : text })}
            onCancel={cancel}
          />
        </PropertyRow>
      )}
      {NUMBERS.map(({ field, label, fallback, factor, ...format }) => {
        const changeTo = (shown: number) => {
          const value = shown / factor
          return { [field]: value === fallback ? null : value }
        }
        return (
          <NumberFieldRow
            key={field}
            label={textOf(label)}
            value={Math.round((override[field] ?? fallback) * factor * 100) / 100}
            {...format}
            onLiveChange={(shown) => preview(changeTo(shown))}
            onCommit={(shown) => commit(changeTo(shown))}
            onCancel={cancel}
          />
        )
      })}
      {(['color', 'background'] as const).map((field) => (
        <ColorControlRow
          key={field}
          label={textOf(field)}
          color={override[field] ?? shown?.[field] ?? '#000000'}
          onReset={override[field] ? () => commit({ [field]: null }) : undefined}
          onPreview={(color) => preview({ [field]: color })}
          onCancel={cancel}
          onCommit={(color) => commit({ [field]: color })}
        />
      ))}
    </>
  )
}
