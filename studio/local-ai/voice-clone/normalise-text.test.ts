/*
 * A table of texts and their expected readings checks normalizeTtsText from outside, mostly one
 * rule or edge case a row, with undefined treated like an empty text.
 */
import { expect, it } from 'vitest'
import { normalizeTtsText } from './normalise-text'

// Near twins mark where a rule stops: `Wait...` is one run of word characters and is kept, while
// the dots of `wait ...` stand apart and become `。`.
it.each([
  [undefined, ''],
  ['Hello', 'Hello。'],
  ['Hello world!!!', 'Hello world！'],
  ['Really?!', 'Really？！'],
  ['你好...', '你好。'],
  ['wait ...', 'wait。'],
  ['Wait...', 'Wait...'],
  ['第一行\r\n第二行', '第一行。第二行。'],
  ['# Title\n- item one\n\n> * item two', 'Title。item one。item two。'],
  ['See [docs](https://a.io/x_y--z)', 'See docs https://a.io/x_y--z。'],
  ['A -> B', 'A，B。'],
  ['a <= b', 'a，b。'],
  ['a >= b', 'a >= b。'],
  ['a -- b', 'a。b。'],
  ['a--b', 'a--b。'],
  ['my_var name', 'my var name。'],
  ['my_var.txt', 'my_var.txt。'],
  ['中文English', '中文 English。'],
  ['中文123', '中文123。'],
  ['中文 123', '中文123。'],
  ['[ important ]', '"important"。'],
  ['好。《三体》。', '好。三体。'],
  ['《三体》是一本书', '《三体》是一本书。'],
  ['zero\u200bwidth\u0007', 'zerowidth。'],
  ['mail a_b@c.io, ask @some_one', 'mail a_b@c.io, ask @some_one。'],
  // A protected word may hold another one.
  ['x-@some_one', 'x-@some_one。'],
])('reads "%s" as "%s"', (text, read) => {
  expect(normalizeTtsText(text)).toBe(read)
})
