import { useStore } from '@/base/use-store'
import { updateItem } from '@/document/core/item-commands'
import { ItemsStore } from '@/document/core/items-store'
import { patchRecord } from '@/document/core/patch-record'
import type { GraphicItem, GraphicSceneInputs, TimelineItem } from '@/document/records'
import { useTranslate } from '@/ui/kit/use-translate'
import { LayerChoiceRow } from '../links/layer-choice-row'
import { PropertySection } from '../property-rows'

type InputKind = keyof GraphicSceneInputs

const PICTURELESS: readonly TimelineItem['type'][] = ['audio', 'camera', 'light', 'controller', 'adjustment']

/** What a scene can read of another layer, and which layers have it. */
const INPUTS: Record<InputKind, (layer: TimelineItem) => boolean> = {
  matte: ({ type }) => !PICTURELESS.includes(type),
  track: ({ type }) => type !== 'audio',
  words: ({ type }) => type === 'subtitle',
}

export function GraphicInputsSection({ item }: { item: GraphicItem }) {
  const translate = useTranslate()
  const items = useStore(ItemsStore, (state) => state.items)
  const textOf = (key: string) => translate(`editor.graphicInputs.${key}`)
  const choose = (kind: InputKind, itemId: string | undefined) => {
    const graphic = ItemsStore.getState().itemById.get(item.id)
    if (graphic?.type !== 'graphic') return
    const inputs = patchRecord<GraphicSceneInputs>(graphic.sceneInputs ?? {}, {
      [kind]: itemId ? { itemId } : undefined,
    })
    updateItem(item.id, { sceneInputs: Object.keys(inputs).length > 0 ? inputs : undefined })
  }
  return (
    <PropertySection title={textOf('title')} defaultOpen={false}>
      <p className="quobrix-effects-empty">{textOf('hint')}</p>
      {(Object.keys(INPUTS) as InputKind[]).map((kind) => (
        <LayerChoiceRow
          key={kind}
          label={textOf(kind)}
          value={item.sceneInputs?.[kind]?.itemId}
          none={textOf('none')}
          layers={items.filter((layer) => layer.id !== item.id && INPUTS[kind](layer))}
          onChange={(itemId) => choose(kind, itemId)}
        />
      ))}
    </PropertySection>
  )
}
