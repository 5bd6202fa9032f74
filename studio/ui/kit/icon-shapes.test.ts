/*
 * Checks the areas and path data read from closed icon outlines, and that open or broken input is
 * passed over without an error.
 */
import { describe, expect, test } from 'vitest'
import { iconShapes, parseIconPath } from './icon-shapes'

describe('closed shapes', () => {
  test.each([
    ['rect', { x: 1, y: 2, width: 4, height: 3 }, 12],
    ['circle', { cx: 12, cy: 12, r: 2 }, Math.PI * 4],
    ['path', { d: 'M2 2h10v10H2z' }, 100],
    ['path', { d: 'm2 2 10 0 0 10-10 0 0-9' }, 100],
    ['path', { d: 'M4 12a8 8 0 1116 0 8 8 0 01-16 0' }, Math.PI * 64],
    ['path', { d: 'M2 2C2 12 12 12 12 2S2-8 2 2Z' }, 120],
  ])('%s %j', (tag, attributes, area) => {
    const shapes = iconShapes([tag, attributes])
    expect(shapes).toHaveLength(1)
    // The ratio may be off by less than 0.05: arcs and curves are measured as polygons, which miss
    // a little of the true area.
    expect(shapes[0]!.area / area).toBeCloseTo(1, 1)
  })

  test('lines, wide open outlines and other elements have none', () => {
    expect(iconShapes(['path', { d: 'M2 2 12 12' }])).toEqual([])
    // The ends lie 10 apart and the box has a diagonal of about 14.1, far above the share that
    // counts as closed.
    expect(iconShapes(['path', { d: 'M2 2 12 12 2 12' }])).toEqual([])
    expect(iconShapes(['line', { x1: 2, x2: 3 }])).toEqual([])
  })
})

test('a subpath keeps its own data in absolute coordinates', () => {
  const subpaths = parseIconPath('M2 2h4v4zm10 10h4v4z')
  // The z takes the pen back to 2,2, so the relative move by 10,10 lands on 12,12.
  expect(subpaths.map((subpath) => subpath.d)).toEqual(['M2 2 L6 2 L6 6 Z', 'M12 12 L16 12 L16 16 Z'])
})

test.each(['M2 2h4v4z 5', 'M2 2h4v4zL', 'M2 2 x', '12 12', 'M2 2h4v4L'])('broken data ends: %s', (d) => {
  expect(() => parseIconPath(d)).not.toThrow()
})
