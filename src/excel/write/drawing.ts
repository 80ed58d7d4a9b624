/**
 * Builds the XML file that says where the charts of a worksheet are placed. The charts themselves are in other files of
 * the workbook.
 */
import type { WorkbookChart } from './chart';
import { XML_NAMESPACES, type XmlFragment, xml } from './xml';

// Not translated: the name of a chart inside the workbook.
const FRAME_NAME = 'Диаграмма';

function buildCorner(column: number, row: number): XmlFragment {
  return xml`<xdr:col>${column}</xdr:col><xdr:colOff>0</xdr:colOff><xdr:row>${row}</xdr:row><xdr:rowOff>0</xdr:rowOff>`;
}

function buildFrame({ anchor: { c1, r1, c2, r2 } }: WorkbookChart, i: number): XmlFragment {
  return xml`<xdr:twoCellAnchor editAs="oneCell">
    <xdr:from>${buildCorner(c1, r1)}</xdr:from><xdr:to>${buildCorner(c2, r2)}</xdr:to>
    <xdr:graphicFrame macro="">
      <xdr:nvGraphicFramePr><xdr:cNvPr id="${i + 2}" name="${FRAME_NAME} ${i + 1}"/><xdr:cNvGraphicFramePr/></xdr:nvGraphicFramePr>
      <xdr:xfrm><a:off x="0" y="0"/><a:ext cx="0" cy="0"/></xdr:xfrm>
      <a:graphic><a:graphicData uri="${XML_NAMESPACES.chart}">
        <c:chart xmlns:c="${XML_NAMESPACES.chart}" xmlns:r="${XML_NAMESPACES.links}" r:id="rId${i + 1}"/>
      </a:graphicData></a:graphic>
    </xdr:graphicFrame>
    <xdr:clientData/>
  </xdr:twoCellAnchor>`;
}

/** Builds the XML with the positions of a sheet's charts. */
export function buildDrawingXml(charts: readonly WorkbookChart[]): XmlFragment {
  return xml`<xdr:wsDr xmlns:xdr="${XML_NAMESPACES.sheetDrawing}" xmlns:a="${XML_NAMESPACES.drawing}">${charts.map(buildFrame)}</xdr:wsDr>`;
}
