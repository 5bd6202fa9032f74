/**
 * Adds two Japanese headings for creating 3D objects and lights.
 */
const scene3d = { create: { solids: '立体', lights: 'ライト' } }

export default { scene3d }
