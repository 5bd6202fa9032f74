// What an element of the page is known to have. Where it has none the fault shows here.

export function dataOf({ dataset }: HTMLElement, name: string): string {
  const value = dataset[name]
  if (value === undefined) throw new Error(`The element has no data for ${name}.`)
  return value
}

export function parentOf({ parentElement }: Element): HTMLElement {
  if (!parentElement) throw new Error('The element stands in no other.')
  return parentElement
}
