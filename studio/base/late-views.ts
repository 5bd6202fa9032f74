/** Views of what a large edit has changed. They draw together, as some rest on what others show. */
const waiting = new Set<() => void>()
let isEditing = false

/** Views show what a large edit changed in a task of their own, so that the two don't hold the page in one go. */
export function drawLater<Result>(edit: () => Result): Result {
  if (isEditing) return edit()
  isEditing = true
  try {
    return edit()
  } finally {
    isEditing = false
    if (waiting.size > 0) setTimeout(drawWaiting)
  }
}

export function tellView(draw: () => void): void {
  if (isEditing) {
    waiting.add(draw)
    return
  }
  drawWaiting()
  draw()
}

function drawWaiting(): void {
  if (waiting.size === 0) return
  const views = [...waiting]
  waiting.clear()
  for (const draw of views) draw()
}
