import { Transform } from 'node:stream'
import { ToolbeltError } from './errors'

/** Passes the data on until there is too much of it. */
export function limitTo(maxBytes: number, message: string): Transform {
  let bytes = 0
  return new Transform({
    transform(chunk: Buffer, _encoding, done) {
      bytes += chunk.byteLength
      if (bytes > maxBytes) done(new ToolbeltError(message))
      else done(null, chunk)
    },
  })
}
