/**
 * Turkish texts for making images, video, sound and speech with AI, from choosing a mode to acting
 * on an existing clip. The privacy text promises that prompt and attachments leave the device only
 * after the button named Üret is pressed, so it has to change together with the label in generate.
 * With a price, make joins both: a price of $2 gives "Üret · $2".
 */
export const editor = {
  generate: {
    open: 'Yapay zekâ ile üret',
    modes: { image: 'Resim', video: 'Video', audio: 'Ses', voice: 'Konuşma' },
    generate: 'Üret',
    make: 'Üret · {{price}}',
    retry: 'Yeniden dene',
    loadingModels: 'Modeller yükleniyor…',
    switchedOff: 'Bu model geçici olarak kullanılamıyor.',
    privacy:
      'İsteminiz ve ekleriniz ancak Üret’e bastığınızda bu cihazdan çıkar. Sonuç, zaman çizelgesinde oynatma kafasının bulunduğu yere ve bu projenin medyasına eklenir.',
    ask: 'Bunu üret. Model: {{model}}. İstem: {{prompt}}',
    actions: {
      menu: 'Yapay zekâ ile üret',
      animate: 'Canlandırıp videoya dönüştür',
      edit: 'İstemle düzenle',
      removeBackground: 'Arka planı kaldır',
      upscale: 'Yapay zekâ ile büyüt',
      animateFrame: 'Oynatma kafasındaki kareyi canlandır',
    },
  },
}

export default { editor }
