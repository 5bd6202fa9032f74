/*
 * Lets a graphic take its matte, track, words or beats from another layer and keeps the choice in
 * sceneInputs. The first three store only the layer's id and are written at once. Beats must first
 * be found in the layer's sound, which takes time, so a later choice can overtake the search.
 * Every write goes through writeInput, which starts from the graphic as the store holds it.
 */
import { useRef, useState } from 'react'
import { lookUp } from '@/base/known-entries'
import { notices } from '@/base/notices'
import { errorText } from '@/base/text-error'
import type { TextIn } from '@/base/translate'
import { useStore } from '@/base/use-store'
import { checkGraphicInput, type GraphicInput } from '@/creation/graphics/scene-inputs'
import { updateItem } from '@/document/core/item-commands'
import { ItemsStore } from '@/document/core/items-store'
import { patchRecord } from '@/document/core/patch-record'
import type { GraphicItem, GraphicSceneInputs } from '@/document/records'
import { useTranslate } from '@/ui/kit/use-translate'
import { LayerChoiceRow } from '../links/layer-choice-row'
import { PropertySection } from '../property-rows'

const INPUTS: readonly GraphicInput[] = ['matte', 'track', 'words', 'beats']

export function GraphicInputsSection({ item }: { item: GraphicItem }) {
  const translate = useTranslate()
  const items = useStore(ItemsStore, (state) => state.items)
  const [isFinding, setIsFinding] = useState(false)
  // Belongs to the latest search for beats. It is a ref because replacing it need not draw
  // anything.
  const search = useRef<AbortController | null>(null)
  const textOf = (key: TextIn<'editor.graphicInputs'>) => translate(`editor.graphicInputs.${key}`)
  const choose = async (input: GraphicInput, itemId: string | undefined) => {
    if (input !== 'beats') {
      writeInput(item.id, { [input]: itemId ? { itemId } : undefined })
      return
    }
    // The old beats go before the search starts, so they are not kept under a newly chosen layer
    // if the search fails.
    writeInput(item.id, { beats: undefined })
    search.current?.abort()
    // Choosing none resets the label here, because the aborted search no longer does so itself.
    setIsFinding(itemId !== undefined)
    if (!itemId) return
    search.current = new AbortController()
    const { signal } = search.current
    try {
      const { soundBeats } = await import('@/audio/analysis/clip-beats')
      const found = await soundBeats(lookUp(ItemsStore.getState().itemById, itemId), signal)
      // If layer B is chosen while A is being searched, A's signal is aborted. Its result, its
      // error and its reset of the label are all skipped, as they would disturb the search for B.
      if (!signal.aborted) writeInput(item.id, { beats: { itemId, ...found } })
    } catch (error) {
      if (!signal.aborted) notices.error(errorText(error as Error))
    } finally {
      if (!signal.aborted) setIsFinding(false)
    }
  }
  // A layer is offered for an input only when checkGraphicInput returns null for it.
  return (
    <PropertySection title={textOf('title')} defaultOpen={false}>
      <p className="quobrix-effects-empty">{textOf('hint')}</p>
      {INPUTS.map((input) => (
        <LayerChoiceRow
          key={input}
          label={textOf(input === 'beats' && isFinding ? 'finding' : input)}
          value={item.sceneInputs?.[input]?.itemId}
          none={textOf('none')}
          layers={items.filter((layer) => checkGraphicInput(input, item, layer) === null)}
          onChange={(itemId) => void choose(input, itemId)}
        />
      ))}
    </PropertySection>
  )
}

/** To the graphic as it is now: it may have changed while its beats were looked for. */
function writeInput(
  graphicId: string,
  change: { [Input in GraphicInput]?: GraphicSceneInputs[Input] | undefined },
): void {
  const graphic = ItemsStore.getState().itemById.get(graphicId)
  if (graphic?.type !== 'graphic') return
  const inputs = patchRecord<GraphicSceneInputs>(graphic.sceneInputs ?? {}, change)
  // When the last input is gone, undefined is stored in place of an empty record.
  updateItem(graphicId, { sceneInputs: Object.keys(inputs).length > 0 ? inputs : undefined })
}
