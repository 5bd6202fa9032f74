/**
 * Queues the messages for a session: push adds them, and a single reader takes them in order,
 * sleeping while the queue is empty.
 */
export interface UserMessage {
  type: 'user'
  uuid: string
  message: { role: 'user'; content: string }
  parent_tool_use_id: null
}

/** The messages to a session, read by its library as they come. */
export class PromptStream implements AsyncIterable<UserMessage> {
  readonly #messages: UserMessage[] = []
  #isClosed = false
  #wake = () => {}

  push(content: string, uuid: string): void {
    if (this.#isClosed) throw new Error('Claude Code has closed.')
    this.#messages.push({ type: 'user', uuid, message: { role: 'user', content }, parent_tool_use_id: null })
    this.#wake()
  }

  close(): void {
    this.#isClosed = true
    this.#wake()
  }

  async *[Symbol.asyncIterator](): AsyncGenerator<UserMessage> {
    for (;;) {
      const next = this.#messages.shift()
      if (next) yield next
      else if (this.#isClosed) return
      else {
        // No push can slip in between the empty check and setting #wake, as both run without a
        // pause. After close, queued messages still go out first.
        await new Promise<void>((wake) => {
          this.#wake = wake
        })
      }
    }
  }
}
