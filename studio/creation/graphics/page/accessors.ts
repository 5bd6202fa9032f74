/** How the browser itself reads and writes a property. */
export function accessorsOf(prototype: object, property: string) {
  const { get, set } = Object.getOwnPropertyDescriptor(prototype, property) ?? {}
  if (!get || !set) throw new Error(`This browser reads or writes no ${property}`)
  return { get, set }
}
