/**
 * Turkish texts for searching scenes by words, meaning, picture or colour. Each key in signals has
 * a partner in hints that explains the match, so a new signal needs both. The noCaptionsPrefix and
 * noCaptionsSuffix texts are two halves of one sentence, with room for a command name between
 * them; neither makes sense alone. The strong tags in reanalyzing must stay paired around the
 * label. Progress such as 3 of 10 reads "3/10".
 */
export default {
  sceneBrowser: {
    open: 'Sahne ara',
    close: 'Varlıklara dön',
    results: 'Sahneler',
    swatch: 'Bu renkteki sahneler',
    mode: {
      label: 'Arama ölçütü',
      keyword: 'Sözcükler',
      semantic: 'Anlam',
    },
    signals: {
      keyword: 'Sözcükler',
      text: 'Anlam',
      visual: 'Görüntü',
      palette: 'Renk',
      top: 'En iyi',
    },
    hints: {
      keyword: 'Açıklamada bu sözcükler var',
      text: 'Açıklama benzer bir anlam taşıyor',
      visual: 'Görüntü buna benziyor',
      palette: 'Görüntüde bu renk var',
      top: 'En iyi eşleşme',
    },
    banners: {
      downloadingSemanticModel: 'Arama modeli indiriliyor…',
      indexingCaptions: 'Altyazılar dizine ekleniyor · {{current}}/{{total}}',
      reanalyzing: 'Yeniden çözümleniyor: <strong>{{label}}</strong>…',
    },
    counts: {
      clip_one: '{{count}} klip',
      clip_other: '{{count}} klip',
    },
    scope: {
      scopedTo: 'Aranan yer: {{name}}',
      scopedToAll: 'Tüm medyada aranıyor',
      allMedia: 'Tüm medya',
    },
    view: {
      list: 'Liste',
      grid: 'Izgara',
    },
    empty: {
      noMatchesTitle: 'Eşleşen sahne yok',
      noMatchesPrefix: 'Başka kelimeler deneyin ya da şurada arayın:',
      noCaptionsTitle: 'Henüz aranacak sahne yok',
      noCaptionsPrefix: 'Bir klibin ne gösterdiğini betimlemek için o klipte',
      noCaptionsSuffix: 'komutunu seçin.',
    },
    analyze: {
      title: 'Yapay zekâ ile betimle',
    },
  },
}
