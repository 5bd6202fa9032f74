/*
 * Dispatches real drag events at small React elements that carry the handlers of `picture-drop`,
 * then reads the outcome from the document's stores. The drag itself does not travel in the event:
 * the tests set it beforehand through `setLibraryDrag` or `setMediaDragPayload`, and clear it
 * afterwards because it outlives a single test. Layers are checked for their place on the picture,
 * media for their track and start.
 */
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test } from 'vitest'
import { HistoryStore } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { SelectionStore } from '@/document/core/selection-store'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import { setLibraryDrag } from '@/editing/interaction/library-drag'
import { setMediaDragPayload } from '@/editing/interaction/media-drag'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { mediaBlobUrls } from '@/storage/library/media-urls'
import type { MediaMetadata } from '@/storage/records'
import { toDroppedMedia } from '@/ui/panels/media/place-at-playhead'
import { acceptLayerDrag, acceptMediaDrag, dropLayer, dropMediaOnViewer } from './picture-drop'

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true })

/** Tells whether the element took the event. */
function send(target: Element, type: string, clientX: number, clientY: number): boolean {
  // React listens at its root, so the event has to bubble; were it not cancelable,
  // `preventDefault` would leave no trace to test for.
  const options = { bubbles: true, cancelable: true, clientX, clientY, dataTransfer: new DataTransfer() }
  // `dispatchEvent` returns false once a handler has called `preventDefault`, hence the negation.
  return !target.dispatchEvent(new DragEvent(type, options))
}

test('a shape of the library lies where it is dropped on the picture, and not beyond its edge', async () => {
  fillTimeline({ items: [makeClip('film', 'V1', 0, 100)] })
  const host = document.body.appendChild(document.createElement('div'))
  // A fixed box of known size makes client coordinates predictable: 480 by 270 shows 1920 by 1080,
  // so one px here is four of the project.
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
  const picture = host.firstElementChild!
  expect(send(picture, 'dragover', 100, 100)).toBe(false)

  setLibraryDrag({
    template: { type: 'timeline-template', itemType: 'shape', label: 'Circle', shapeType: 'circle' },
  })
  expect(send(picture, 'dragover', 100, 100)).toBe(true)
  // Finds the new layer through the selection, so it relies on a drop selecting what it adds.
  const placeAfter = (clientX: number, clientY: number) => {
    send(picture, 'drop', clientX, clientY)
    const [id] = SelectionStore.getState().selectedItemIds
    return ItemsStore.getState().itemById.get(id!)!.transform!
  }
  // 120 px from the left is 480 in the project, and less half of 1920 that gives -480. 135 px down
  // is 540, the middle, which is 0: positions count from the picture's centre.
  expect(placeAfter(40 + 120, 30 + 135)).toMatchObject({ x: -480, y: 0 })
  expect(HistoryStore.getState().undoStack).toHaveLength(1)
  // One px inside the corner the layer's centre would be at -956, -536 and most of it outside. It
  // is moved in until its left and top edges meet those of the picture.
  const { x, y, width, height } = placeAfter(41, 31)
  expect([x - width / 2, y - height / 2]).toEqual([-960, -540])
  setLibraryDrag(null)
  await act(() => root.unmount())
  host.remove()
})

test.each([
  ['of the library', false],
  ['from elsewhere, once it has been fetched,', true],
])('a picture %s goes above the film, at the playhead', async (_, isFetched) => {
  fillTimeline({ items: [makeClip('film', 'V1', 0, 100)] })
  const logo = {
    id: 'logo',
    fileName: 'logo.png',
    mimeType: 'image/png',
    width: 60,
    height: 24,
  } as MediaMetadata
  mediaBlobUrls.acquire('logo', new Blob(['x']))
  MediaLibraryStore.setState({ mediaItems: [logo], mediaById: { logo } })
  const root = createRoot(document.body.appendChild(document.createElement('div')))
  await act(() => root.render(<div role="img" onDragOver={acceptMediaDrag} onDrop={dropMediaOnViewer} />))
  const viewer = document.querySelector('[role="img"]')!
  expect(send(viewer, 'dragover', 0, 0)).toBe(false)
  const items = toDroppedMedia([logo])
  // The preview has another id than the fetched item, so finding `logo` at the end shows that the
  // fetched one was placed.
  const preview = toDroppedMedia([{ ...logo, id: 'thumbnail' }])
  setMediaDragPayload({
    type: 'media-items',
    ...(isFetched ? { items: preview, fetch: async () => items } : { items }),
  })
  expect(send(viewer, 'dragover', 0, 0)).toBe(true)
  send(viewer, 'drop', 0, 0)
  // Cleared right after the drop, while placing still waits for a promise: the handler must have
  // read the payload during the event.
  setMediaDragPayload(null)
  await expect.poll(() => ItemsStore.getState().items).toHaveLength(2)
  const { tracks } = ItemsStore.getState()
  const placed = ItemsStore.getState().items.find(({ type }) => type === 'image')!
  // The first track in the list is the topmost, so the picture lies on a track above the film's.
  expect([placed.mediaId, placed.from, tracks[0]!.id]).toEqual(['logo', 0, placed.trackId])
  await act(() => root.unmount())
})
