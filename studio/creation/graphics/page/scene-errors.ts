import { messageOf } from '@quobrix/agent-core/message-of'
export interface SceneErrors {
  /** Throws the first failure since the last call. */
  throwAny(): void
}

/** Takes what goes wrong in the scene's scripts, so that no dialog and no console shows it. */
export function captureSceneErrors(): SceneErrors {
  const messages: string[] = []
  const record = (event: Event, message: string) => {
    event.preventDefault()
    messages.push(message)
  }
  window.addEventListener(
    'error',
    (event) => {
      const { target } = event
      if (target instanceof HTMLScriptElement) {
        record(event, `A script did not load (${target.dataset.sceneSrc ?? target.src}).`)
      } else if (event instanceof ErrorEvent) {
        record(event, (event.error as Error | null)?.message || event.message || 'Script error')
      }
    },
    true,
  )
  window.addEventListener('unhandledrejection', (event) => {
    const { reason } = event
    record(event, messageOf(reason))
  })
  document.addEventListener(
    'webglcontextlost',
    (event) => record(event, 'The scene lost its WebGL context.'),
    true,
  )
  return {
    throwAny() {
      const [first] = messages.splice(0)
      if (first !== undefined) throw new Error(first)
    },
  }
}
