/*
 * Checks byte for byte that a new output lands inside the graph, and which bytes are refused.
 */
import { expect, test } from 'vitest'
import { exposeGraphOutputs } from './onnx-format'

/** Version 8, a graph of two bytes, and a field after it. */
const MODEL = [0x08, 8, 0x3a, 2, 0x12, 0, 0x42, 1, 7]

test('an exposed tensor joins the graph, and what follows stays as it was', () => {
  const exposed = exposeGraphOutputs(new Uint8Array(MODEL), ['ab'])
  // The graph grows from 2 to 8 bytes; 0x62 is 12 * 8 + 2, the key of an output.
  expect([...exposed]).toEqual([0x08, 8, 0x3a, 8, 0x12, 0, 0x62, 4, 0x0a, 2, 97, 98, 0x42, 1, 7])
})

test.each([
  ['The ONNX model has no graph.', [0x08, 8]],
  ['Not an ONNX model.', [0x0b, 8]],
  ['Not an ONNX model.', [0x3a, 200, 1, 0]],
])('"%s" for %j', (message, bytes) => {
  expect(() => exposeGraphOutputs(new Uint8Array(bytes), ['a'])).toThrow(message)
})
