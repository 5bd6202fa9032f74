/*
 * Tests how expressions are read for their dependencies and what keeps one from being stored. The
 * first group hands source text to the scanner and the rewriter alone. The second builds two
 * layers, one stored expression and one composition, and its `check` helper judges a source as if
 * it were typed on the position of layer a. The loops it expects run through that stored
 * expression, by which b reads a.
 */
import { describe, expect, it } from 'vitest'
import type { CompositionIndex } from '@/document/compositions/composition-rules'
import { CANVAS, makeKeyframes, makeLayer } from '../values/layer-fixture'
import { checkExpression, describeCycle, findExpressionCycle } from './expression-checks'
import { rewriteExpressionReferences, scanExpressionDependencies } from './expressions'

describe('what an expression reads', () => {
  // Source on the left, what the scanner must find in it on the right. An unknown property in
  // prop(), an id that is not a literal, text in strings or comments and source that does not
  // parse add nothing. `anchorPoint` comes out as `anchor`, the name the project uses.
  it.each([
    [
      'prop("a", "opacity") + prop("a", "nonsense") + prop(id, "x")',
      [{ kind: 'item', itemId: 'a', property: 'opacity' }],
    ],
    ['thisComp.layer("A").position', [{ kind: 'layer', layer: 'A', property: 'position' }]],
    [
      'thisComp.layer(2).transform.anchorPoint.valueAtTime(0)',
      [{ kind: 'layer', layer: 2, property: 'anchor' }],
    ],
    ['let a = thisComp.layer("A"); a.rotation', [{ kind: 'layer', layer: 'A', property: 'rotation' }]],
    ['comp("C").layer("A").scale', [{ kind: 'layer', layer: 'A', comp: 'C', property: 'scale' }]],
    ['comp("C").width + thisComp.width', [{ kind: 'comp', comp: 'C' }]],
    ['audioLevel(thisComp.layer("A"))', [{ kind: 'layer', layer: 'A', property: 'layer' }]],
    ['thisComp.layer(1).toString()', [{ kind: 'layer', layer: 1, property: 'toString' }]],
    ['"thisComp.layer(1).position" // prop("a", "x")', []],
    ['thisComp.layer("A").position +', []],
  ])('%s', (source, dependencies) => {
    expect(scanExpressionDependencies(source)).toEqual(dependencies)
  })

  it('is mapped where a copy reads other copies', () => {
    // Only a gets a new id, and that id holds quotes, so its literal is written anew with the
    // quotes escaped. 'c' comes back unchanged and keeps its single quotes; the "a" that names a
    // property and the one in the comment stay.
    const follow = (id: string) => (id === 'a' ? 'it’s "b"' : id)
    expect(rewriteExpressionReferences('prop("a", "x") + prop(\'c\', "a") // "a"', follow)).toBe(
      'prop("it’s \\"b\\"", "x") + prop(\'c\', "a") // "a"',
    )
  })
})

describe('a check of an expression', () => {
  // With its empty label, b appears in messages by its id, hence “Ball → b → Ball” below.
  const layers = [makeLayer('a', {}, { label: 'Ball' }), makeLayer('b', {}, { label: '' })]
  // b.x reads the position of a, so an expression on that position closes a loop once it reads
  // b.x, while reading b.y does not.
  const keyframes = [
    makeKeyframes(
      'b',
      {},
      {
        expressions: [
          {
            type: 'expression',
            targetProperty: 'x',
            source: 'thisComp.layer("Ball").position[0]',
            enabled: true,
          },
        ],
      },
    ),
  ]
  const compositions: CompositionIndex = {
    byId: new Map([
      ['c1', { id: 'c1', name: 'Intro', canvas: CANVAS, layers: [makeLayer('logo')], entries: [] }],
    ]),
  }
  const check = (source: string, names?: string[]) =>
    checkExpression({
      itemId: 'a',
      property: 'position',
      source,
      keyframes,
      layers,
      compositions,
      names,
      exists: (id) => layers.some((layer) => layer.id === id),
    })

  it('lets through what will run', () => {
    expect(
      check('let { x = 1 } = {}; for (const n of [x]) total = n; Math.max(total, wiggle(1, 2)[0])'),
    ).toBeNull()
    expect(check('comp("Intro").layer("logo").position + custom', ['custom'])).toBeNull()
    expect(check('prop("b", "y")')).toBeNull()
  })

  // toMatchObject compares the listed fields alone, so a problem may carry more than its row
  // names.
  it.each([
    ['1 +', { code: 'invalid', message: 'This is not a valid expression: Unexpected token (1:3).' }],
    ['window.location', { code: 'invalid', message: 'Expressions do not know the name “window”.' }],
    [
      'prop("z", "x")',
      { code: 'missing_reference', message: 'There is no layer with the id “z”.', missingItemId: 'z' },
    ],
    [
      'thisComp.layer("Z").x',
      { code: 'missing_reference', message: 'There is no layer “Z”.', missingItemId: 'Z' },
    ],
    ['comp("Outro").width', { code: 'missing_reference', message: 'There is no composition “Outro”.' }],
    [
      '[prop("b", "x"), 0]',
      {
        code: 'dependency_cycle',
        message: 'This expression would depend on its own value: Ball → b → Ball.',
        cycle: ['a', 'b', 'a'],
      },
    ],
  ])('refuses %s', (source, problem) => {
    expect(check(source)).toMatchObject(problem)
  })

  it('puts the new expression in the place of the one it replaces', () => {
    expect(findExpressionCycle('b', 'x', 'prop("a", "x")', keyframes, layers)).toBeNull()
    // An expression that reads its own property is the shortest loop: the layer comes first and
    // last.
    expect(findExpressionCycle('b', 'x', 'prop("b", "x")', keyframes, layers)).toEqual(['b', 'b'])
    expect(describeCycle(['a', 'gone'], layers)).toBe('Ball → gone')
  })
})
