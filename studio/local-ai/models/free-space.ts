/** False when the browser says that so much more can't be kept. */
export async function hasRoomFor(bytes: number): Promise<boolean> {
  const { quota, usage } = (await globalThis.navigator?.storage?.estimate().catch(() => null)) ?? {}
  return quota === undefined || usage === undefined || quota - usage >= bytes
}
