/** Keeps the canvas as large as its container allows, in the pixels of the screen. A new size clears it. */
export function fitScopeCanvas(
  canvas: HTMLCanvasElement,
  container: HTMLElement,
  { aspect, onResize }: { aspect?: number; onResize(): void },
): () => void {
  const takeSize = () => {
    const box = { width: container.clientWidth, height: container.clientHeight }
    // A container without area, such as a hidden one, leaves the canvas and its picture as they
    // are.
    if (box.width <= 0 || box.height <= 0) return
    if (aspect) {
      // With aspect 2, a box of 400 by 300 becomes 400 by 200, and one of 400 by 100 becomes 200
      // by 100.
      if (box.width / aspect <= box.height) box.height = box.width / aspect
      else box.width = box.height * aspect
    }
    const scale = globalThis.devicePixelRatio || 1
    const [width, height] = [Math.round(box.width * scale), Math.round(box.height * scale)]
    // Setting even the same size would clear the canvas, so an unchanged size must stop here.
    if (canvas.width === width && canvas.height === height) return
    Object.assign(canvas, { width, height })
    canvas.style.width = `${Math.round(box.width)}px`
    canvas.style.height = `${Math.round(box.height)}px`
    onResize()
  }
  const observer = new ResizeObserver(takeSize)
  observer.observe(container)
  takeSize()
  const again = requestAnimationFrame(takeSize)
  return () => {
    observer.disconnect()
    cancelAnimationFrame(again)
  }
}
