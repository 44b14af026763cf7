#include "tests/engine/network/support/ServerDoubles.h"

#include "tests/engine/network/support/Fields.h"
#include "tests/transport/support/TableWriter.h"
#include "transport/table/TableSerializer.h"

namespace vexil {

using namespace net;

namespace {

constexpr size_t kOwnColumns = 4;

std::string ReadText(BitStream& fields) {
    std::string text;
    StringCompressor::Reference()->DecodeString(text, 256, fields);
    return text;
}

uint8_t ReadByte(BitStream& fields) {
    uint8_t byte = 0;
    fields.ReadUInt8(byte);
    return byte;
}

MasterServerDouble::Request ReadRequest(BitStream fields) {
    MasterServerDouble::Request request{.id = ReadByte(fields)};
    if (request.id != ID_ROW_TABLE_REMOVE) fields.ReadBytes(request.version);
    request.table = ReadText(fields);
    if (fields.ReadBit()) ReadText(fields);

    if (request.id == ID_ROW_TABLE_REMOVE) fields.ReadUInt32(request.rowID.emplace());
    if (request.id != ID_ROW_TABLE_UPDATE) return request;

    request.updateMode = ReadByte(fields);
    if (fields.ReadBit()) fields.ReadUInt32(request.rowID.emplace());
    request.cells.resize(ReadByte(fields));
    for (CellUpdate& cell : request.cells) {
        cell.columnName = ReadText(fields);
        cell.columnType = DS_Table::ColumnType{ReadByte(fields)};
        TableSerializer::DeserializeCell(fields, cell.value, cell.columnType);
    }
    return request;
}

}  // namespace

void MasterServerDouble::OnPacket(const Packet& packet) {
    if (packet.data[0] < ID_ROW_TABLE_QUERY || packet.data[0] > ID_ROW_TABLE_REMOVE) return;
    const Request& request = requests.emplace_back(ReadRequest(BitStream(ByteSpan(packet.data))));

    Fields answer;
    if (movedTo) {
        answer.Byte(201).Address(movedTo->first).Address(movedTo->second);
    } else if (request.id == ID_ROW_TABLE_UPDATE) {
        const uint32_t rowID = StoreRow(request, packet.guid);
        if (!request.rowID) answer.Byte(200).Int(rowID);
    } else if (!tables.contains(request.table)) {
        answer.Byte(ID_ROW_TABLE_NO_SUCH_TABLE);
    } else if (request.id == ID_ROW_TABLE_QUERY) {
        WriteTable(answer.Byte(ID_ROW_TABLE_REPLY).stream, tables[request.table]);
    } else {
        tables[request.table].RemoveRow(*request.rowID);
    }
    if (!answer.stream.Bytes().empty()) m_Peer.SendStream(answer.stream, {}, packet.systemAddress);
}

uint32_t MasterServerDouble::StoreRow(const Request& request, const NetGUID& host) {
    DS_Table& table = tables[request.table];
    if (table.GetColumns().empty()) {
        for (size_t i = 0; i < kOwnColumns; ++i) table.AddColumn("own", DS_Table::ColumnType::Number);
        for (const CellUpdate& cell : request.cells) table.AddColumn(cell.columnName, cell.columnType);
        table.AddColumn("GUID", DS_Table::ColumnType::String);
    }

    const uint32_t rowID = request.rowID ? *request.rowID : m_NextRowID++;
    table.RemoveRow(rowID);
    DS_Table::Row& row = *table.AddRow(rowID);
    for (size_t i = 0; i < request.cells.size(); ++i) row.cells[kOwnColumns + i] = request.cells[i].value;
    row.cells.back().SetString(host.ToString());
    return rowID;
}

void ProxyDouble::OnPacket(const Packet& packet) {
    const SystemAddress& sender = packet.systemAddress;
    const ByteSpan rest = ByteSpan(packet.data).subspan(1);
    SystemAddress client;
    switch (packet.data[0]) {
        case 136:
            m_Server = sender;
            m_Peer.SendStream(Fields().Byte(136).Int(1).Short(relayPort).stream, {}, sender);
            return;
        case 132: return PassToServer(sender, Fields().Byte(131).Int(1).Int(1).stream.Bytes());
        case 133: return PassToServer(sender, rest);
        case 134:
            if (BitStream(rest).ReadSystemAddress(client)) m_Peer.Send(rest.subspan(6), {}, client);
            return;
        case ID_DISCONNECT_NOTICE:
        case ID_LINK_LOST: return PassToServer(sender, BytesOf(ID_DISCONNECT_NOTICE));
    }
}

void ProxyDouble::PassToServer(const SystemAddress& client, ByteSpan message) {
    m_Peer.SendStream(Fields().Byte(135).Address(client).Raw(message).stream, {}, m_Server);
}

void TesterDouble::OnPacket(const Packet& packet) {
    const SystemAddress& sender = packet.systemAddress;
    uint32_t port = 0;
    if (packet.data[0] == ID_NAT_TYPE_DETECTION_REQUEST) {
        m_Peer.SendStream(Fields().Byte(ID_NAT_TYPE_DETECTION_RESULT).Byte(natType).stream, {}, sender);
    } else if (packet.data[0] == 253 && !connectsBack) {
        m_Peer.SendStream(Fields().Byte(254).stream, {}, sender);
    } else if (packet.data[0] == 253 && BitStream(ByteSpan(packet.data).subspan(1)).ReadUInt32(port)) {
        m_Peer.Connect(sender.ToString(false), static_cast<uint16_t>(port));
    }
}

}  // namespace vexil
