/*
 * Checks the puppet's mathematics from the bottom up: the banded solver, the grid mesh, the
 * bending of one piece and of several, then the way from pixels to the mesh and back. Solved
 * places are compared with a tolerance; exact equality is asked where a pin's target or a plain
 * shift is written as it is.
 */
import { expect, it } from 'vitest'
import type { Point } from '@/base/geometry'
import type { Puppet } from '@/document/records'
import { BandedMatrix } from './banded-matrix'
import {
  buildGridMesh,
  meshCellsFromAlpha,
  PieceSolver,
  PuppetSolver,
  posePuppetMesh,
  unposePoint,
} from './puppet-mesh'

it('solves a banded system, and says when there is no answer', () => {
  const matrix = new BandedMatrix(3, 1)
  for (const [i, j, value] of [
    [0, 0, 4],
    [1, 1, 5],
    [2, 2, 6],
    [0, 1, 1],
    [2, 1, 2],
  ] as const) {
    matrix.add(i, j, value)
  }
  expect([matrix.get(1, 0), matrix.get(0, 2)]).toEqual([1, 0])
  expect(() => matrix.add(0, 2, 1)).toThrow('outside the band')
  expect(matrix.factor()).toBe(true)
  // The rows are 4 1 0, 1 5 2 and 0 2 6, so the answer 1, 2, 3 gives 4 + 2 = 6, 1 + 10 + 6 = 17
  // and 4 + 18 = 22.
  const solution = matrix.solve(Float64Array.from([6, 17, 22]))
  for (const [at, value] of [1, 2, 3].entries()) expect(solution[at]).toBeCloseTo(value)
  // Nothing was added, so the first pivot is 0 and factoring stops there.
  expect(new BandedMatrix(2, 1).factor()).toBe(false)
})

it('covers the kept cells of a grid', () => {
  const mesh = buildGridMesh(2, 1, 2, 1)
  expect([mesh.vertices.length, mesh.triangles.length]).toEqual([6, 4])
  expect(mesh.triangles[0]).toEqual([0, 1, 4])
  const right = buildGridMesh(2, 1, 2, 1, (column) => column === 1)
  // Only the grid vertices 1, 2, 4 and 5 are used. They are renumbered from 0, so the first stands
  // at x = 1.
  expect(right.vertices[0]).toEqual({ x: 1, y: 0 })
  expect(right.vertices).toHaveLength(4)
})

it('turns the whole sheet when its pins turn, without a change of its shape', () => {
  const mesh = buildGridMesh(4, 2, 8, 4)
  const quarter = ({ x, y }: Point) => ({ x: 10 - y, y: x })
  // With nine vertices a row, 0 and 8 are the top corners and 40 = 4 · 9 + 4 is the middle of the
  // bottom edge.
  const pins = [0, 8, 40].map((vertex) => ({ vertex, ...quarter(mesh.vertices[vertex]!) }))
  const posed = new PuppetSolver(mesh, [0, 8, 40]).pose(pins)
  for (const [vertex, place] of posed.entries()) {
    const turned = quarter(mesh.vertices[vertex]!)
    expect(place.x).toBeCloseTo(turned.x, 2)
    expect(place.y).toBeCloseTo(turned.y, 2)
  }
  expect(() => new PuppetSolver(mesh, [3, 3])).toThrow('A piece of mesh needs two pins to bend.')
})

it('bends the piece with two pins and only moves the one with a single pin', () => {
  // Without column 2 the top row splits into vertices 0 to 2 and 3 to 5: two pins hold the left
  // piece, one the right.
  const mesh = buildGridMesh(5, 1, 5, 1, (column) => column !== 2)
  const solver = new PieceSolver(mesh, [0, 2, 4])
  const at = (vertex: number, dx: number, dy: number) => {
    const { x, y } = mesh.vertices[vertex]!
    return { vertex, x: x + dx, y: y + dy }
  }
  const posed = solver.pose([at(0, 0, 0), at(2, 0, 1), at(4, 3, 0)])
  expect(posed[2]).toEqual({ x: 2, y: 1 })
  expect(posed[1]!.y).toBeGreaterThan(0.1)
  for (const vertex of [3, 4, 5])
    expect(posed[vertex]).toEqual({ ...mesh.vertices[vertex], x: mesh.vertices[vertex]!.x + 3 })
})

it('holds parts together that meet at a corner alone', () => {
  // The cells share one vertex and both pins sit in the first cell, so only the settling weight
  // keeps the second from turning about that corner.
  const mesh = buildGridMesh(2, 2, 2, 2, (column, row) => column === row)
  const posed = new PuppetSolver(mesh, [0, 1]).pose([
    { vertex: 0, x: 0, y: 0 },
    { vertex: 1, x: 1, y: 0 },
  ])
  for (const [vertex, { x, y }] of posed.entries()) {
    expect(x).toBeCloseTo(mesh.vertices[vertex]!.x, 2)
    expect(y).toBeCloseTo(mesh.vertices[vertex]!.y, 2)
  }
})

it('poses a layer in its own pixels and finds the way back', () => {
  const puppet: Puppet = {
    pins: [
      { id: 'hand', x: 1, y: 0.5 },
      { id: 'foot', x: 0, y: 0.5 },
    ],
  }
  const rest = new Map(puppet.pins.map(({ id, x, y }) => [id, { x, y }]))
  expect(posePuppetMesh(puppet, rest, 400, 200)).toBeNull()
  const lifted = new Map(rest).set('hand', { x: 1, y: 0 })
  expect(posePuppetMesh(puppet, lifted, 400, 0)).toBeNull()
  const mesh = posePuppetMesh(puppet, lifted, 400, 200)!
  const hand = mesh.rest.findIndex(({ x, y }) => x === 400 && y === 100)
  expect(mesh.posed[hand]!.y).toBeCloseTo(0)
  const back = unposePoint(mesh, mesh.posed[hand]!.x, mesh.posed[hand]!.y)!
  expect([back.x, back.y].map(Math.round)).toEqual([400, 100])
  expect(unposePoint(mesh, 9000, 0)).toBeNull()
})

it('reads the cells that a picture fills', () => {
  const data = new Uint8ClampedArray(4 * 4 * 2)
  // Pixel 0 lies in cell 0 and pixel 7 in cell 3; pixel 5 has an alpha of 7, one too few to fill
  // cell 2.
  data[3] = 255
  data[4 * 7 + 3] = 8
  data[4 * 5 + 3] = 7
  expect(meshCellsFromAlpha({ data, width: 4, height: 2 }, 2, 2)).toEqual([0, 3])
})
