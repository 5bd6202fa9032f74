/*
 * Feeds small modules in the translator's form to moduleFromTranslation and checks the text that
 * comes back: numbers keep their 32-bit value, reads move only where that is harmless, and
 * statements share lines. Where the source is needed, an error message stands in for it, so a
 * failed translation shows its reason in the failed expectation.
 */
import { expect, it } from 'vitest'
import { moduleFromTranslation } from './translated-code'

/**
 * Rounded to 32 bits first, so that the comparison below is exact. From 16777216 on, 32-bit floats
 * can no longer hold every whole number, which makes that pair a useful edge.
 */
const FLOATS = [0, 1, 0.1, 127.1, 43758.5453, 16777215, 16777216, 1e-7, Math.PI].map(Math.fround)

it('shortens the numbers of translated code without changing one', () => {
  // Forty decimals write even 1e-7 without an exponent and with far more digits than its 32-bit
  // value needs.
  const written = FLOATS.map((value) => `${value.toFixed(40)}f`)
  const code = `const all = array<f32, 10>(${written.join(', ')});
struct main_out { @location(0) color : vec4f, }
@fragment fn main() -> main_out { let c = vec4f(all[0] - -1.0f); return main_out(c); }`
  const module = moduleFromTranslation(code)
  const source = 'source' in module ? module.source : module.error
  const numbers = /\((.*)\);/.exec(source)![1]!.split(',')
  expect(numbers.map((number) => Math.fround(Number.parseFloat(number)))).toEqual(FLOATS)
  // 43758.5453 is stored as 43758.546875. Seven digits give 43758.55, which rounds to the next
  // float, so eight are needed: 43758.547.
  expect(numbers.slice(0, 5)).toEqual(['0f', '1f', '0.1f', '127.1f', '43758.547f'])
  // The blank between the two signs has to stay, since `--` is a token of its own in WGSL.
  expect(source).toContain('- -1f')
})

it('reads a variable where it is used, but before a call that could change it', () => {
  const code = `fn change(p : ptr<function, f32>) -> f32 {
  *(p) = 2.0f;
  return 1.0f;
}
fn sum() -> f32 {
  var a : f32;
  let x_1 : f32 = a;
  let x_2 : f32 = change(&(a));
  let x_3 : f32 = a;
  let x_4 : f32 = a;
  a = (x_3 + x_4);
  let x_5 : f32 = a;
  a = 3.0f;
  return ((x_1 + x_2) + x_5);
}
struct main_out { @location(0) color : vec4f, }
@fragment fn main() -> main_out { let c = vec4f(sum()); return main_out(c); }`
  const module = moduleFromTranslation(code)
  const source = 'source' in module ? module.source : module.error
  // x_3 and x_4 move into the sum. x_1 stays named because change() writes to a, and x_5 because a
  // is set to 3 before the return uses it. Line breaks are removed first, so the test doesn't
  // depend on where lines are filled.
  expect(source.replaceAll('\n', '')).toContain(
    'let x_1=a;let x_2=change(&(a));a=a+a;let x_5=a;a=3f;return((x_1+x_2)+x_5);}',
  )
})

it('spends no line on each statement, as a module may have only so many', () => {
  const code = `struct main_out { @location(0) color : vec4f, }
@fragment fn main() -> main_out { var c = vec4f();
${'c.x = (c.x + 1.0f);\n'.repeat(1000)}return main_out(c); }`
  const module = moduleFromTranslation(code)
  const source = 'source' in module ? module.source : module.error
  // Splitting gives one piece more than there are matches, so 1001 pieces mean that all 1000
  // statements are still there.
  expect(source.split('c.x=c.x+1f;')).toHaveLength(1001)
  // A shortened statement has 11 characters and its line break, so about nine fit before a break
  // is kept: some 112 lines instead of 1000.
  expect(source.split('\n').length).toBeLessThan(150)
})
