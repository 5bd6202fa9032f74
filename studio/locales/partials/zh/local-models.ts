/**
 * Simplified Chinese text for downloading and managing AI models that run on the device. The size
 * placeholder must arrive with its unit: “200 MB” gives “下载 200 MB”. Removing a model deletes its
 * download, while unloading is worded separately for loaded models.
 */
export default {
  localModels: {
    title: '本地 AI',
    downloadingTitle: '正在下载 AI',
    description: '这些模型在本设备上描述并查找您的素材。您编辑的内容不会离开本设备。',
    models: {
      lfm: {
        label: '视频理解',
        purpose: '描述采样帧',
      },
      clip: {
        label: '视觉搜索',
        purpose: '查找相关素材',
      },
      minilm: {
        label: '文本搜索',
        purpose: '查找相关描述',
      },
    },
    ready: '就绪',
    checking: '正在检查…',
    download: '下载 {{size}}',
    remove: '删除 {{size}}',
    stop: '停止',
    hide: '在后台继续',
    done: '完成',
    automatic: '自动描述新素材',
    loaded: '已加载的模型',
    unload: '卸载 {{name}}',
    unloadAll: '全部卸载',
    states: {
      loading: '正在加载',
      downloading: '正在下载',
      preparing: '正在准备',
      ready: '就绪',
      running: '正在运行',
      error: '失败',
    },
  },
}
