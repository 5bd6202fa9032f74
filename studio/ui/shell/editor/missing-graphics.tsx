/*
 * Lists the graphics that the preview left out, each with its label and the reason. The entries in
 * PreviewCaptureStore carry only an item id, so the label is looked up in the document.
 */
import { toldText } from '@/base/text-error'
import { useStore } from '@/base/use-store'
import { CompositionsStore } from '@/document/core/compositions-store'
import { ItemsStore } from '@/document/core/items-store'
import { PreviewCaptureStore } from '@/render/preview/preview-capture-store'
import './missing-graphics.css'

/** Why a graphic is missing in the picture: its own script failed, or never ended. */
export function MissingGraphics() {
  const leftOut = useStore(PreviewCaptureStore, (state) => state.leftOut)
  const itemById = useStore(ItemsStore, (state) => state.itemById)
  const compositions = useStore(CompositionsStore, (state) => state.compositions)
  const lines = leftOut.flatMap(({ itemId, reason }) => {
    // The items in ItemsStore come first, then those of all compositions, since a graphic may
    // stand inside one that is not open. An id that leads to no graphic adds no line.
    const item =
      itemById.get(itemId) ?? compositions.flatMap(({ items }) => items).find(({ id }) => id === itemId)
    return item?.type === 'graphic' ? [{ itemId, label: item.label, reason }] : []
  })
  if (lines.length === 0) return null
  return (
    <ul className="quobrix-missing-graphics" role="status">
      {lines.map(({ itemId, label, reason }) => (
        <li key={itemId}>
          <strong>{label}</strong>: {toldText(reason)}
        </li>
      ))}
    </ul>
  )
}
