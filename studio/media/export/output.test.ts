/*
 * Runs the patchable stream against a file that is an array of characters. Two chunks make a known
 * text of twelve characters, one patch is noted, and closing the stream applies it.
 */
import { expect, it } from 'vitest'
import { createPatchableStream } from './output'

async function writePatched(patch: [position: number, length: number, text: string]): Promise<string> {
  const bytes: string[] = []
  // Overwrites as many entries as the text has, and extends the array past its end. One character
  // stands for one byte, so the texts must stay ASCII.
  const put = (position: number, text: string) => bytes.splice(position, text.length, ...text)
  const file = new WritableStream<{ type: string; position: number; data: Uint8Array; size: number }>({
    write({ type, position, data, size }) {
      // For the shorter tail the size is 8 + 2 = 10, which cuts off the old "il".
      if (type === 'truncate') bytes.length = size
      else put(position, new TextDecoder().decode(data))
    },
  })
  const { stream, replace } = createPatchableStream(file)
  const writer = stream.getWriter()
  const chunk = (position: number, text: string) => ({
    type: 'write' as const,
    position,
    data: new TextEncoder().encode(text) as Uint8Array<ArrayBuffer>,
  })
  await writer.write(chunk(0, 'head----'))
  await writer.write(chunk(8, 'tail'))
  const [position, length, text] = patch
  replace(position, length, new TextEncoder().encode(text) as Uint8Array<ArrayBuffer>)
  await writer.close()
  return bytes.join('')
}

it.each<[string, [number, number, string], string]>([
  ['in the middle with its length', [4, 4, '++++'], 'head++++tail'],
  ['at the tail with more', [8, 4, 'longer'], 'head----longer'],
  ['at the tail with less', [8, 4, 'ta'], 'head----ta'],
])('writes a part anew %s', async (_, patch, expected) => {
  expect(await writePatched(patch)).toBe(expected)
})

// Six bytes for four would run into the tail at position 8. The rejection comes from closing, not
// from noting the patch.
it('refuses to move what comes behind', async () => {
  await expect(writePatched([4, 4, 'longer'])).rejects.toThrow(
    'Export output patch must keep its length or replace the tail',
  )
})
