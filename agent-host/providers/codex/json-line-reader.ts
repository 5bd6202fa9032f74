/*
 * Cuts a stream of bytes into lines and passes on each parsed message. The unfinished last line
 * waits in `#buffer` for the next chunk, and `end` must be called to read one that has no newline.
 */
import { StringDecoder } from 'node:string_decoder'

export interface LineProblem {
  kind: 'oversized' | 'malformed'
  length: number
}

const MAX_LINE = 64 * 1024 ** 2

/** Reads one JSON message a line. A bad line is reported, and the next one is read. */
export class JsonLineReader {
  /**
   * Holds back the first bytes of a character that is split between two chunks.
   */
  readonly #decoder = new StringDecoder('utf8')
  #buffer = ''
  /** The rest of an oversized line is being thrown away. */
  #isSkipping = false

  constructor(
    private readonly receive: (message: unknown) => void,
    private readonly report: (problem: LineProblem) => void,
    private readonly maxLine = MAX_LINE,
  ) {}

  push(chunk: Buffer): void {
    const lines = this.#decoder.write(chunk).split('\n')
    this.#buffer += lines.shift()
    for (const next of lines) {
      const line = this.#buffer
      this.#buffer = next
      // The newline that ends an oversized line has come, so its tail is dropped and reading
      // resumes.
      if (this.#isSkipping) this.#isSkipping = false
      else if (line.length > this.maxLine) this.report({ kind: 'oversized', length: line.length })
      else this.#parse(line)
    }
    // Nothing is kept while skipping, which bounds the memory and reports the line just once.
    if (this.#isSkipping) this.#buffer = ''
    else if (this.#buffer.length > this.maxLine) {
      this.report({ kind: 'oversized', length: this.#buffer.length })
      this.#buffer = ''
      this.#isSkipping = true
    }
  }

  end(): void {
    const rest = this.#buffer + this.#decoder.end()
    if (!this.#isSkipping) this.#parse(rest)
    this.#buffer = ''
    this.#isSkipping = false
  }

  #parse(line: string): void {
    const text = line.trim()
    if (!text) return
    let message: unknown
    try {
      message = JSON.parse(text)
    } catch {
      this.report({ kind: 'malformed', length: text.length })
      return
    }
    // Outside the `try`, so that an error of the receiver isn't reported as a malformed line.
    this.receive(message)
  }
}
