export interface Point {
  x: number
  y: number
}

export interface Size {
  width: number
  height: number
}

/** From its top left corner. */
export interface Rect {
  x: number
  y: number
  width: number
  height: number
}

/** As the 2D canvas takes it: x' = a·x + c·y + e, y' = b·x + d·y + f. */
export interface Matrix2D {
  a: number
  b: number
  c: number
  d: number
  e: number
  f: number
}
