/**
 * Builds the XML of a line or column chart. The chart contains its values in addition to the cell ranges, so that
 * programs which don't calculate can show it.
 */
import { XML_NAMESPACES, ensureHexColor, type XmlFragment, xml } from './xml';

interface ChartRange {
  /** The cell range, created with `quoteSheetName` and `formatCellReference`. */
  ref: string;
  /** The values of the cells. Null leaves a gap in the line. */
  vals: readonly (number | null | undefined)[];
  fmt?: string;
}

export interface WorkbookChartSeries extends ChartRange {
  name: string;
  /** The color as "RRGGBB". */
  color?: string;
  /** The line's width in EMU, 12,700 of which are a point. */
  width?: number;
}

export interface WorkbookChart {
  title: string;
  /**
   * The chart's top left and bottom right corner. Each is the top left corner of the cell with this column and row,
   * counted from 0.
   */
  anchor: { c1: number; r1: number; c2: number; r2: number };
  /** The values of the horizontal axis: dates as numbers. */
  cat: ChartRange;
  series: readonly WorkbookChartSeries[];
  yFmt?: string;
  /** Draws columns instead of lines. Columns below zero are red. */
  bars?: true;
}

const DAYS_IN_YEAR = 366;
const LOSS_COLOR = 'FF4D5E';

/**
 * Returns the format of the dates on the axis. Unless the chart sets a format, this is the day and the month, and also
 * the year if the chart covers more than a year. These longer labels get a space on each side, because some programs
 * place them without a gap.
 */
function getDayFormat({ vals, fmt }: ChartRange): string {
  if (fmt) return fmt;
  return (vals.at(-1) ?? 0) - (vals[0] ?? 0) >= DAYS_IN_YEAR ? '" "dd.mm.yy" "' : 'dd.mm';
}

const buildSolidFill = (color: string): XmlFragment => xml`<a:solidFill><a:srgbClr val="${color}"/></a:solidFill>`;
const buildThinLine = (color: string): XmlFragment => xml`<a:ln w="9525">${buildSolidFill(color)}</a:ln>`;

const SMALL_TEXT = xml`<c:txPr><a:bodyPr/><a:lstStyle/>
  <a:p><a:pPr><a:defRPr sz="900">${buildSolidFill('5B6B88')}</a:defRPr></a:pPr><a:endParaRPr lang="ru-RU"/></a:p></c:txPr>`;

function buildNumbers({ ref, vals, fmt }: ChartRange, usualFormat: string): XmlFragment {
  const points = vals.map((value, i) => Number.isFinite(value) && xml`<c:pt idx="${i}"><c:v>${value}</c:v></c:pt>`);
  return xml`<c:numRef><c:f>${ref}</c:f><c:numCache>
    <c:formatCode>${fmt || usualFormat}</c:formatCode><c:ptCount val="${vals.length}"/>${points}
  </c:numCache></c:numRef>`;
}

function buildLineSeries({ cat, series, yFmt }: WorkbookChart): XmlFragment[] {
  const days = buildNumbers(cat, getDayFormat(cat));
  return series.map(
    (line, i) => xml`<c:ser><c:idx val="${i}"/><c:order val="${i}"/>
      <c:tx><c:v>${line.name}</c:v></c:tx>
      <c:spPr><a:ln w="${line.width || 28_575}" cap="rnd">${buildSolidFill(ensureHexColor(line.color, '2F80FF'))}<a:round/></a:ln></c:spPr>
      <c:marker><c:symbol val="none"/></c:marker>
      <c:cat>${days}</c:cat>
      <c:val>${buildNumbers(line, yFmt || 'General')}</c:val>
      <c:smooth val="0"/>
    </c:ser>`,
  );
}

function buildColumnSeries({ cat, series, yFmt }: WorkbookChart): XmlFragment[] {
  const days = buildNumbers(cat, getDayFormat(cat));
  return series.map((line, i) => {
    const losses = line.vals.flatMap((value, at) =>
      (value ?? 0) < 0
        ? xml`<c:dPt><c:idx val="${at}"/><c:invertIfNegative val="0"/><c:bubble3D val="0"/><c:spPr>${buildSolidFill(LOSS_COLOR)}</c:spPr></c:dPt>`
        : [],
    );
    return xml`<c:ser><c:idx val="${i}"/><c:order val="${i}"/>
      <c:tx><c:v>${line.name}</c:v></c:tx>
      <c:spPr>${buildSolidFill(ensureHexColor(line.color, '2F80FF'))}</c:spPr><c:invertIfNegative val="0"/>${losses}
      <c:cat>${days}</c:cat>
      <c:val>${buildNumbers(line, yFmt || 'General')}</c:val>
    </c:ser>`;
  });
}

function buildAxisLabels(format: string, place: string): XmlFragment {
  return xml`<c:numFmt formatCode="${format}" sourceLinked="0"/>
    <c:majorTickMark val="none"/><c:minorTickMark val="none"/><c:tickLblPos val="${place}"/>`;
}

function buildAxes(chart: WorkbookChart, dayAxis: number, valueAxis: number): XmlFragment {
  const upright = xml`<c:scaling><c:orientation val="minMax"/></c:scaling><c:delete val="0"/>`;
  return xml`<c:catAx><c:axId val="${dayAxis}"/>${upright}<c:axPos val="b"/>
      ${buildAxisLabels(getDayFormat(chart.cat), 'low')}
      <c:spPr>${buildThinLine('C9D3E6')}</c:spPr>${SMALL_TEXT}
      <c:crossAx val="${valueAxis}"/><c:crosses val="autoZero"/>
      <c:auto val="1"/><c:lblAlgn val="ctr"/><c:lblOffset val="100"/><c:noMultiLvlLbl val="0"/>
    </c:catAx>
    <c:valAx><c:axId val="${valueAxis}"/>${upright}<c:axPos val="l"/>
      <c:majorGridlines><c:spPr>${buildThinLine('E3E9F4')}</c:spPr></c:majorGridlines>
      ${buildAxisLabels(chart.yFmt || '#,##0', 'nextTo')}
      <c:spPr><a:ln><a:noFill/></a:ln></c:spPr>${SMALL_TEXT}
      <c:crossAx val="${dayAxis}"/><c:crosses val="autoZero"/><c:crossBetween val="between"/>
    </c:valAx>`;
}

export function buildChartXml(chart: WorkbookChart): XmlFragment {
  const dayAxis = 50_010 + Math.floor(Math.random() * 1000);
  const valueAxis = dayAxis + 7;
  const ofAxes = xml`<c:axId val="${dayAxis}"/><c:axId val="${valueAxis}"/>`;
  const plot = chart.bars
    ? xml`<c:barChart><c:barDir val="col"/><c:grouping val="clustered"/><c:varyColors val="0"/>${buildColumnSeries(chart)}
        <c:gapWidth val="40"/>${ofAxes}</c:barChart>`
    : xml`<c:lineChart><c:grouping val="standard"/><c:varyColors val="0"/>${buildLineSeries(chart)}
        <c:marker val="1"/>${ofAxes}</c:lineChart>`;
  const legend = xml`<c:legend><c:legendPos val="b"/><c:overlay val="0"/>${SMALL_TEXT}</c:legend>`;
  return xml`<c:chartSpace xmlns:c="${XML_NAMESPACES.chart}" xmlns:a="${XML_NAMESPACES.drawing}" xmlns:r="${XML_NAMESPACES.links}">
    <c:roundedCorners val="0"/>
    <c:chart>
      <c:title><c:tx><c:rich><a:bodyPr/><a:lstStyle/><a:p><a:pPr><a:defRPr sz="1300" b="1"/></a:pPr>
        <a:r><a:rPr lang="ru-RU" sz="1300" b="1">${buildSolidFill('1B2A41')}</a:rPr><a:t>${chart.title}</a:t></a:r>
      </a:p></c:rich></c:tx><c:overlay val="0"/></c:title>
      <c:autoTitleDeleted val="0"/>
      <c:plotArea><c:layout/>
        ${plot}
        ${buildAxes(chart, dayAxis, valueAxis)}
      </c:plotArea>
      ${!chart.bars && legend}
      <c:plotVisOnly val="1"/><c:dispBlanksAs val="gap"/>
    </c:chart>
    <c:spPr>${buildSolidFill('FFFFFF')}${buildThinLine('D9E1EF')}</c:spPr>
  </c:chartSpace>`;
}
