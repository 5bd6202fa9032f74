/*
 * Packs two small grids and reads them back by the steps that the shader takes: grid, cell, then
 * the vectors listed for it.
 */
import { expect, it } from 'vitest'
import { packPartGrids } from './part-grid'

it('lists in each cell what touches it, in order, also of what lies partly outside', () => {
  const part = (name: number, columns: [number, number], rows: [number, number], vectors = 1) => ({
    columns,
    rows,
    numbers: Array.from({ length: 4 * vectors }, () => name),
  })
  // Part 1 is cut to column 0 and part 2 to columns 0 and 1. Part 4 ends before column 0, so no
  // cell lists it; part 3 fills two vectors and shows up twice.
  const packed = packPartGrids([
    { cells: 2, columns: 2, rows: 2, parts: [part(1, [-3, 0], [0, 1]), part(2, [0, 5], [1, 1])] },
    { cells: 1, columns: 3, rows: 1, parts: [part(3, [1, 1], [-1, 4], 2), part(4, [-2, -1], [0, 0])] },
  ])
  /** As the shader finds them. */
  const namesIn = (grid: number, column: number, row: number) => {
    const [, columns, lists] = packed.subarray(grid * 4)
    const [start, end] = packed.subarray((lists! + row * columns! + column) * 4)
    return [...packed.subarray(start! * 4, end! * 4)].filter((_, at) => at % 4 === 0)
  }
  expect([namesIn(0, 0, 0), namesIn(0, 1, 0), namesIn(0, 0, 1), namesIn(0, 1, 1)]).toEqual([
    [1],
    [],
    [1, 2],
    [2],
  ])
  expect([0, 1, 2].map((column) => namesIn(1, column, 0))).toEqual([[], [3, 3], []])
})
