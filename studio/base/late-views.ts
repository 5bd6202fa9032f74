/** Views of what a large edit has changed. They draw together, as some rest on what others show. */
const waiting = new Set<() => void>()
let isEditing = false
/** From the end of such an edit until its views draw. */
let isAwaited = false

/** Views show what a large edit changed in a task of their own, so that the two don't hold the page in one go. */
export function drawLater<Result>(edit: () => Result): Result {
  if (isEditing) return edit()
  isEditing = true
  try {
    return edit()
  } finally {
    isEditing = false
    if (waiting.size > 0 && !isAwaited) {
      isAwaited = true
      setTimeout(drawWaiting)
    }
  }
}

/** For what closes with a command: on a large page each holds it long enough by itself. */
export function runAfterClosing(run: () => void): void {
  setTimeout(() => drawLater(run))
}

export function tellView(draw: () => void): void {
  if (isEditing || isAwaited) waiting.add(draw)
  else draw()
}

function drawWaiting(): void {
  isAwaited = false
  const views = [...waiting]
  waiting.clear()
  for (const draw of views) draw()
}
