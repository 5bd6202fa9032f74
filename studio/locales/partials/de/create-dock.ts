/**
 * Supplies the German group names for solids and lights under scene3d.create.
 */
const scene3d = { create: { solids: 'Körper', lights: 'Lichter' } }

export default { scene3d }
