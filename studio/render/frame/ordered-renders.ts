/** How the tasks of a stack are drawn; a direct one needs what lies below it, or draws onto it. */
export interface RenderHandlers<Task, Result> {
  isDirect(task: Task): boolean
  drawDirect(task: Task): Promise<void>
  renderIsolated(task: Task): Promise<Result>
  composite(task: Task, result: Result): void | Promise<void>
  /** For a result that won't be composed any more. */
  discard(result: Result): void
  shouldStop?(): boolean
}

/**
 * Composes strictly in order, while up to `lookAhead` later tasks are already being rendered. False when it was stopped.
 */
export async function renderInOrder<Task, Result>(
  tasks: readonly Task[],
  lookAhead: number,
  { isDirect, drawDirect, renderIsolated, composite, discard, shouldStop }: RenderHandlers<Task, Result>,
): Promise<boolean> {
  const limit = Math.max(0, Math.floor(lookAhead))
  const inFlight = new Map<number, Promise<Result>>()
  let next = 0
  const start = (index: number) => {
    const render = renderIsolated(tasks[index]!)
    // A failure is dealt with when its turn comes; until then nobody listens.
    render.catch(() => {})
    inFlight.set(index, render)
    return render
  }
  const drop = async () => {
    for (const render of await Promise.allSettled(inFlight.values())) {
      if (render.status === 'fulfilled') discard(render.value)
    }
  }
  try {
    for (const [index, task] of tasks.entries()) {
      if (shouldStop?.()) {
        await drop()
        return false
      }
      for (next = Math.max(next, index); next < tasks.length && inFlight.size < limit; next++) {
        if (!isDirect(tasks[next]!)) start(next)
      }
      if (isDirect(task)) {
        await drawDirect(task)
        continue
      }
      const result = await (inFlight.get(index) ?? start(index))
      inFlight.delete(index)
      await composite(task, result)
    }
    return true
  } catch (error) {
    await drop()
    throw error
  }
}
