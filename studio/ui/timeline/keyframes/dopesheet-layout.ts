import { type ByKeyId, KeyPreviewStore } from './editor-store'
import { frameToX, KeyframeViewStore } from './editor-view'

/** Wider spans leave room for the keys at their ends. */
const INSET_FROM_PX = 22

export function layoutDopesheetElements(root: HTMLElement): void {
  layoutFrameElements(root, frameToX, KeyPreviewStore.getState().frames)
}

/** Places what stands at a frame or spans two, without drawing it again. */
export function layoutFrameElements(
  root: HTMLElement,
  frameToX: (frame: number) => number,
  frames?: Pick<ByKeyId<number>, 'get'> | null,
): void {
  const xOf = (frame: string | undefined, keyframeId: string | undefined) =>
    frameToX(frames?.get(keyframeId ?? '') ?? Number(frame))

  for (const element of root.querySelectorAll<HTMLElement>('[data-dopesheet-frame]')) {
    const { dopesheetFrame, motionKeyframeId, motionGroupKeyframeId } = element.dataset
    element.style.left = `${xOf(dopesheetFrame, motionKeyframeId ?? motionGroupKeyframeId)}px`
  }
  for (const element of root.querySelectorAll<HTMLElement>('[data-dopesheet-from-frame]')) {
    const { dataset } = element
    const left = xOf(dataset.dopesheetFromFrame, dataset.motionConnectorFromKeyframeId)
    const right = xOf(dataset.dopesheetToFrame, dataset.motionConnectorToKeyframeId)
    const inset = right - left > INSET_FROM_PX ? Number(dataset.dopesheetResponsiveInset ?? 0) : 0
    const width = Math.max(Number(dataset.dopesheetMinWidth ?? 0), right - left - 2 * inset)
    element.style.left = `${left + inset}px`
    element.style.width = `${width}px`
  }
}

/** Keeps the elements in step with the view and with what is dragged. The answer ends it. */
export function attachDopesheetLayout(root: HTMLElement): () => void {
  const place = () => layoutDopesheetElements(root)
  place()
  const releases = [KeyframeViewStore.subscribe(place), KeyPreviewStore.subscribe(place)]
  return () => {
    for (const release of releases) release()
  }
}
