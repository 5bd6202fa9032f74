/**
 * What covers only parts of a frame, listed by the cells of a grid that it touches, so that each pixel looks at the few
 * things near it.
 */
export const PART_GRID_WGSL = /* wgsl */ `
@group(0) @binding(4) var<storage, read> parts: array<vec4f>;

/** Where the things near a place begin and end; \`place\` is in the grid's units. */
fn partsNear(grid: u32, place: vec2f) -> vec2u {
  let head = parts[grid];
  let cell = vec2u(place * head.x);
  return vec2u(parts[u32(head.z) + cell.y * u32(head.y) + cell.x].xy);
}
`

interface Part {
  /** The cells that it touches, both ends among them. */
  columns: readonly [first: number, last: number]
  rows: readonly [first: number, last: number]
  /** As many as fill whole vectors of four. */
  numbers: readonly number[]
}

export interface PartGrid {
  /** For one unit. */
  cells: number
  columns: number
  rows: number
  parts: readonly Part[]
}

/** Things in one cell keep their order. */
export function packPartGrids(grids: readonly PartGrid[]): Float32Array<ArrayBuffer> {
  const layouts: number[] = []
  const lists = grids.flatMap(({ cells, columns, rows, parts }) => {
    const touched = Array.from({ length: columns * rows }, (): (readonly number[])[] => [])
    layouts.push(cells, columns, 0, 0)
    for (const part of parts) {
      const [left, right] = within(part.columns, columns)
      const [top, bottom] = within(part.rows, rows)
      for (let row = top; row <= bottom; row++) {
        for (let column = left; column <= right; column++) touched[row * columns + column]!.push(part.numbers)
      }
    }
    return touched
  })
  let listed = grids.length
  for (const [at, { columns, rows }] of grids.entries()) {
    layouts[at * 4 + 2] = listed
    listed += columns * rows
  }
  const ends: number[] = []
  for (const list of lists) {
    const start = listed
    for (const numbers of list) listed += numbers.length / 4
    ends.push(start, listed, 0, 0)
  }
  const packed = new Float32Array(listed * 4)
  packed.set(layouts)
  packed.set(ends, layouts.length)
  let at = layouts.length + ends.length
  for (const numbers of lists.flat()) {
    packed.set(numbers, at)
    at += numbers.length
  }
  return packed
}

function within([first, last]: readonly [number, number], count: number): [first: number, last: number] {
  return [Math.max(0, first), Math.min(count - 1, last)]
}
