/**
 * Builds the XML of a line or column chart. The chart contains its values in addition to the cell ranges, so that
 * programs which don't calculate can show it.
 */
import { XML_NAMESPACES, rgb, type XmlFragment, xml } from './xml';

interface Range {
  /** The cell range, created with `quoteSheet` and `ref`. */
  ref: string;
  /** Null leaves a gap in the line. */
  vals: readonly (number | null | undefined)[];
  fmt?: string;
}

export interface WorkbookChartSeries extends Range {
  name: string;
  /** "RRGGBB" */
  color?: string;
  /** The line's width in EMU, 12,700 of which are a point. */
  width?: number;
}

export interface Chart {
  title: string;
  /** The cells at the chart's top left and bottom right corner. */
  anchor: { c1: number; r1: number; c2: number; r2: number };
  /** The values of the horizontal axis: dates as numbers. */
  cat: Range;
  series: readonly WorkbookChartSeries[];
  yFmt?: string;
  /** Draws columns instead of lines. Columns below zero are red. */
  bars?: true;
}

const YEAR = 366;
const LOSS = 'FF4D5E';

/**
 * A chart of more than a year shows the year, too. The spaces separate long labels in programs that place them side by
 * side.
 */
function dayFormat({ vals, fmt }: Range): string {
  if (fmt) return fmt;
  return (vals.at(-1) ?? 0) - (vals[0] ?? 0) >= YEAR ? '" "dd.mm.yy" "' : 'dd.mm';
}

const solid = (color: string): XmlFragment => xml`<a:solidFill><a:srgbClr val="${color}"/></a:solidFill>`;
const hairline = (color: string): XmlFragment => xml`<a:ln w="9525">${solid(color)}</a:ln>`;

const SMALL_TEXT = xml`<c:txPr><a:bodyPr/><a:lstStyle/>
  <a:p><a:pPr><a:defRPr sz="900">${solid('5B6B88')}</a:defRPr></a:pPr><a:endParaRPr lang="ru-RU"/></a:p></c:txPr>`;

function numbers({ ref, vals, fmt }: Range, usualFormat: string): XmlFragment {
  const points = vals.map((value, i) => Number.isFinite(value) && xml`<c:pt idx="${i}"><c:v>${value}</c:v></c:pt>`);
  return xml`<c:numRef><c:f>${ref}</c:f><c:numCache>
    <c:formatCode>${fmt || usualFormat}</c:formatCode><c:ptCount val="${vals.length}"/>${points}
  </c:numCache></c:numRef>`;
}

function lines({ cat, series, yFmt }: Chart): XmlFragment[] {
  const days = numbers(cat, dayFormat(cat));
  return series.map(
    (line, i) => xml`<c:ser><c:idx val="${i}"/><c:order val="${i}"/>
      <c:tx><c:v>${line.name}</c:v></c:tx>
      <c:spPr><a:ln w="${line.width || 28_575}" cap="rnd">${solid(rgb(line.color, '2F80FF'))}<a:round/></a:ln></c:spPr>
      <c:marker><c:symbol val="none"/></c:marker>
      <c:cat>${days}</c:cat>
      <c:val>${numbers(line, yFmt || 'General')}</c:val>
      <c:smooth val="0"/>
    </c:ser>`,
  );
}

function columns({ cat, series, yFmt }: Chart): XmlFragment[] {
  const days = numbers(cat, dayFormat(cat));
  return series.map((line, i) => {
    const losses = line.vals.flatMap((value, at) =>
      (value ?? 0) < 0
        ? xml`<c:dPt><c:idx val="${at}"/><c:invertIfNegative val="0"/><c:bubble3D val="0"/><c:spPr>${solid(LOSS)}</c:spPr></c:dPt>`
        : [],
    );
    return xml`<c:ser><c:idx val="${i}"/><c:order val="${i}"/>
      <c:tx><c:v>${line.name}</c:v></c:tx>
      <c:spPr>${solid(rgb(line.color, '2F80FF'))}</c:spPr><c:invertIfNegative val="0"/>${losses}
      <c:cat>${days}</c:cat>
      <c:val>${numbers(line, yFmt || 'General')}</c:val>
    </c:ser>`;
  });
}

function labels(format: string, place: string): XmlFragment {
  return xml`<c:numFmt formatCode="${format}" sourceLinked="0"/>
    <c:majorTickMark val="none"/><c:minorTickMark val="none"/><c:tickLblPos val="${place}"/>`;
}

function axes(chart: Chart, dayAxis: number, valueAxis: number): XmlFragment {
  const upright = xml`<c:scaling><c:orientation val="minMax"/></c:scaling><c:delete val="0"/>`;
  return xml`<c:catAx><c:axId val="${dayAxis}"/>${upright}<c:axPos val="b"/>
      ${labels(dayFormat(chart.cat), 'low')}
      <c:spPr>${hairline('C9D3E6')}</c:spPr>${SMALL_TEXT}
      <c:crossAx val="${valueAxis}"/><c:crosses val="autoZero"/>
      <c:auto val="1"/><c:lblAlgn val="ctr"/><c:lblOffset val="100"/><c:noMultiLvlLbl val="0"/>
    </c:catAx>
    <c:valAx><c:axId val="${valueAxis}"/>${upright}<c:axPos val="l"/>
      <c:majorGridlines><c:spPr>${hairline('E3E9F4')}</c:spPr></c:majorGridlines>
      ${labels(chart.yFmt || '#,##0', 'nextTo')}
      <c:spPr><a:ln><a:noFill/></a:ln></c:spPr>${SMALL_TEXT}
      <c:crossAx val="${dayAxis}"/><c:crosses val="autoZero"/><c:crossBetween val="between"/>
    </c:valAx>`;
}

export function buildChartXml(chart: Chart): XmlFragment {
  const dayAxis = 50_010 + Math.floor(Math.random() * 1000);
  const valueAxis = dayAxis + 7;
  const ofAxes = xml`<c:axId val="${dayAxis}"/><c:axId val="${valueAxis}"/>`;
  const plot = chart.bars
    ? xml`<c:barChart><c:barDir val="col"/><c:grouping val="clustered"/><c:varyColors val="0"/>${columns(chart)}
        <c:gapWidth val="40"/>${ofAxes}</c:barChart>`
    : xml`<c:lineChart><c:grouping val="standard"/><c:varyColors val="0"/>${lines(chart)}
        <c:marker val="1"/>${ofAxes}</c:lineChart>`;
  const legend = xml`<c:legend><c:legendPos val="b"/><c:overlay val="0"/>${SMALL_TEXT}</c:legend>`;
  return xml`<c:chartSpace xmlns:c="${XML_NAMESPACES.chart}" xmlns:a="${XML_NAMESPACES.drawing}" xmlns:r="${XML_NAMESPACES.links}">
    <c:roundedCorners val="0"/>
    <c:chart>
      <c:title><c:tx><c:rich><a:bodyPr/><a:lstStyle/><a:p><a:pPr><a:defRPr sz="1300" b="1"/></a:pPr>
        <a:r><a:rPr lang="ru-RU" sz="1300" b="1">${solid('1B2A41')}</a:rPr><a:t>${chart.title}</a:t></a:r>
      </a:p></c:rich></c:tx><c:overlay val="0"/></c:title>
      <c:autoTitleDeleted val="0"/>
      <c:plotArea><c:layout/>
        ${plot}
        ${axes(chart, dayAxis, valueAxis)}
      </c:plotArea>
      ${!chart.bars && legend}
      <c:plotVisOnly val="1"/><c:dispBlanksAs val="gap"/>
    </c:chart>
    <c:spPr>${solid('FFFFFF')}${hairline('D9E1EF')}</c:spPr>
  </c:chartSpace>`;
}
