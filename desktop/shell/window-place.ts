import { readFileSync, writeFileSync } from 'node:fs'

/** What the window looked like when it was open last; browsers forget it. */
export interface WindowPlace {
  left?: number
  top?: number
  width: number
  height: number
  isMaximized: boolean
  /** The theme of its page. */
  isLight: boolean
}

export function readWindowPlace(file: string, size: Pick<WindowPlace, 'width' | 'height'>): WindowPlace {
  const first = { width: size.width, height: size.height, isMaximized: false, isLight: false }
  try {
    const kept = { ...first, ...JSON.parse(readFileSync(file, 'utf8')) }
    const { left = 0, top = 0, width, height } = kept
    return [left, top, width, height].every(Number.isSafeInteger) ? kept : first
  } catch {
    return first
  }
}

export function writeWindowPlace(file: string, place: WindowPlace): void {
  writeFileSync(file, `${JSON.stringify(place)}\n`, { mode: 0o600 })
}
