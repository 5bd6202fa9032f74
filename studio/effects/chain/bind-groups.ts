/*
 * Numbers layouts and resources by identity and joins the numbers into the key of a cached bind
 * group.
 */
import { LruCache } from '@/base/lru-cache'

const MAX_GROUPS = 1024

/** Bind groups by what they bind, so that a chain that draws the same passes again makes none. */
export class BindGroups {
  private readonly groups = new LruCache<string, GPUBindGroup>({ maxEntries: MAX_GROUPS })
  private readonly ids = new WeakMap<object, number>()
  private nextId = 1

  constructor(private readonly device: GPUDevice) {}

  of(layout: GPUBindGroupLayout, entries: GPUBindGroupEntry[]): GPUBindGroup {
    // A key looks like `1-2-3`. Binding numbers aren't part of it, so callers must list the
    // entries of one layout in the same order.
    let key = `${this.idOf(layout)}`
    for (const { resource } of entries) key += `-${this.idOf(resource)}`
    let group = this.groups.get(key)
    if (!group) {
      group = this.device.createBindGroup({ layout, entries })
      this.groups.set(key, group)
    }
    return group
  }

  clear(): void {
    this.groups.clear()
  }

  private idOf(resource: object): number {
    let id = this.ids.get(resource)
    if (id === undefined) {
      id = this.nextId++
      this.ids.set(resource, id)
    }
    return id
  }
}
