export default {
  shaderLibrary: {
    section: '着色器库 · {{category}}',
    categories: {
      textures: '纹理',
      shapes: '形状',
      shape_effects: '形状效果',
      adjustments: '调整',
      blurs: '模糊',
      stylize: '风格化',
      distortions: '扭曲',
      transitions: '转场',
    },
    search: '搜索着色器',
    back: '返回形状',
    none: '未找到着色器',
    credit: '来自 Quobrix 着色器库 (MIT)。',
    loadFailed: '无法加载着色器库。',
    retry: '重试',
  },
}
