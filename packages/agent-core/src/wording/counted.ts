/**
 * Puts a number before its noun; 1 alone takes the singular.
 */
export function counted(count: number, one: string, many = `${one}s`): string {
  return `${count} ${count === 1 ? one : many}`
}
