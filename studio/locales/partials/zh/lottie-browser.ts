/**
 * Simplified Chinese text for browsing and importing Lottie animations. The license tag in
 * attributionNote must stay paired around the license name. A total of 12 gives “共 12 页”.
 */
export default {
  lottieBrowser: {
    tabLabel: 'Lottie',
    searchPlaceholder: '搜索动画',
    categories: {
      featured: '精选',
      popular: '热门',
      recent: '最新',
    },
    addToMedia: '添加到“素材”',
    added: '已添加',
    importFailed: '导入失败。点击可重试。',
    by: '作者：{{author}}',
    empty: '没有匹配的动画',
    error: '无法加载动画',
    retry: '重试',
    previous: '上一页',
    next: '下一页',
    goToPage: '页码',
    ofTotal: '共 {{total}} 页',
    attributionNote:
      '免费动画来自 LottieFiles，依据 <license>Lottie Simple License</license> 提供。发布作品时请注明创作者。',
  },
}
