import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test } from 'vitest'
import { HistoryStore } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { SelectionStore } from '@/document/core/selection-store'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import { setLibraryDrag } from '@/editing/interaction/library-drag'
import { acceptLayerDrag, dropLayer } from './picture-drop'

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true })

test('a shape of the library lies where it is dropped on the picture, and not beyond its edge', async () => {
  fillTimeline({ items: [makeClip('film', 'V1', 0, 100)] })
  const host = document.body.appendChild(document.createElement('div'))
  Object.assign(host.style, { position: 'fixed', left: '40px', top: '30px', width: '480px', height: '270px' })
  const root = createRoot(host)
  await act(() =>
    root.render(
      <div
        role="img"
        style={{ height: '100%' }}
        onDragOver={acceptLayerDrag}
        onDrop={(event) => dropLayer(event, { width: 1920, height: 1080 })}
      />,
    ),
  )
  const send = (type: string, clientX: number, clientY: number) => {
    const options = { bubbles: true, cancelable: true, clientX, clientY, dataTransfer: new DataTransfer() }
    return !host.firstElementChild!.dispatchEvent(new DragEvent(type, options))
  }
  expect(send('dragover', 100, 100)).toBe(false)

  setLibraryDrag({
    template: { type: 'timeline-template', itemType: 'shape', label: 'Circle', shapeType: 'circle' },
  })
  expect(send('dragover', 100, 100)).toBe(true)
  const placeAfter = (clientX: number, clientY: number) => {
    send('drop', clientX, clientY)
    const [id] = SelectionStore.getState().selectedItemIds
    return ItemsStore.getState().itemById.get(id!)!.transform!
  }
  expect(placeAfter(40 + 120, 30 + 135)).toMatchObject({ x: -480, y: 0 })
  expect(HistoryStore.getState().undoStack).toHaveLength(1)
  const { x, y, width, height } = placeAfter(41, 31)
  expect([x - width / 2, y - height / 2]).toEqual([-960, -540])
  setLibraryDrag(null)
  await act(() => root.unmount())
  host.remove()
})
