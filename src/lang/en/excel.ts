export default {
  // Files that can't be read
  'Файл не является ZIP/XLSX архивом': 'The file isn’t a ZIP/XLSX archive',
  'ZIP: повреждён каталог': 'ZIP: the directory is damaged',
  'ZIP: данные повреждены': 'ZIP: the data is damaged',
  'ZIP: неподдерживаемое сжатие': 'ZIP: unsupported compression',
  'ZIP: архив защищён паролем': 'ZIP: the archive is password-protected',
  'Файл слишком велик': 'The file is too large',
  'Это не книга Excel (.xlsx)': 'This isn’t an Excel workbook (.xlsx)',

  // Choosing a period
  'Период анализа': 'Analysis period',
  'Этот месяц': 'This month',
  'Прошлый месяц': 'Last month',
  '3 месяца': '3 months',
  'Этот год': 'This year',
  'Всё время': 'All time',
  С: 'From',
  По: 'To',
  'История доступна с {d}': 'History is available from {d}',
  Применить: 'Apply',
  'Проверьте даты': 'Check the dates',
};
