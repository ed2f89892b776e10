#pragma once

#include <cstddef>
#include <cstdint>

#include "foundation/result.h"
#include "pdf_engine/engine/error.h"

// The functions of PDFium that this program calls, one row each, with the types they need.
// PDFium is loaded at run time and never linked: it exports symbols that clash with FreeType's.
// Only the engine thread may call any of them:
//
//   FPDF_PAGE page = pdfium.FPDF_LoadPage(document, 3);

namespace pdf_editor::engine {

using FPDF_ACTION = struct fpdf_action_t__*;
using FPDF_ANNOTATION = struct fpdf_annotation_t__*;
using FPDF_ATTACHMENT = struct fpdf_attachment_t__*;
using FPDF_BITMAP = struct fpdf_bitmap_t__*;
using FPDF_BOOKMARK = struct fpdf_bookmark_t__*;
using FPDF_DEST = struct fpdf_dest_t__*;
using FPDF_DOCUMENT = struct fpdf_document_t__*;
using FPDF_FONT = struct fpdf_font_t__*;
using FPDF_GLYPHPATH = const struct fpdf_glyphpath_t__*;
using FPDF_FORMHANDLE = struct fpdf_form_handle_t__*;
using FPDF_LINK = struct fpdf_link_t__*;
using FPDF_PAGE = struct fpdf_page_t__*;
using FPDF_PAGEOBJECT = struct fpdf_pageobject_t__*;
using FPDF_PAGEOBJECTMARK = struct fpdf_pageobjectmark_t__*;
using FPDF_PATHSEGMENT = const struct fpdf_pathsegment_t*;
using FPDF_SCHHANDLE = struct fpdf_schhandle_t__*;
using FPDF_STRUCTTREE = struct fpdf_structtree_t__*;
using FPDF_TEXTPAGE = struct fpdf_textpage_t__*;

using FPDF_BOOL = int;
using FPDF_DWORD = unsigned long;
using FPDF_WCHAR = unsigned short;
using FPDF_BYTESTRING = const char*;
using FPDF_WIDESTRING = const FPDF_WCHAR*;
using FPDF_ANNOTATION_SUBTYPE = int;

enum FPDFANNOT_COLORTYPE { FPDFANNOT_COLORTYPE_Color = 0, FPDFANNOT_COLORTYPE_InteriorColor = 1 };
enum FPDF_TEXT_RENDERMODE {
  FPDF_TEXTRENDERMODE_UNKNOWN = -1,
  FPDF_TEXTRENDERMODE_STROKE = 1,
  FPDF_TEXTRENDERMODE_FILL_STROKE = 2,
  FPDF_TEXTRENDERMODE_INVISIBLE = 3
};

/// Where PDFium gets fonts that documents name but do not bring.
struct FPDF_SYSFONTINFO {
  int version;
  void (*Release)(FPDF_SYSFONTINFO* self);
  void (*EnumFonts)(FPDF_SYSFONTINFO* self, void* mapper);
  void* (*MapFont)(FPDF_SYSFONTINFO* self, int weight, FPDF_BOOL italic, int charset, int pitch,
                   const char* face, FPDF_BOOL* exact);
  void* (*GetFont)(FPDF_SYSFONTINFO* self, const char* face);
  unsigned long (*GetFontData)(FPDF_SYSFONTINFO* self, void* font, unsigned table, uint8_t* buffer,
                               unsigned long size);
  unsigned long (*GetFaceName)(FPDF_SYSFONTINFO* self, void* font, char* buffer,
                               unsigned long size);
  int (*GetFontCharset)(FPDF_SYSFONTINFO* self, void* font);
  void (*DeleteFont)(FPDF_SYSFONTINFO* self, void* font);
};

struct FS_MATRIX {
  float a, b, c, d, e, f;
};
struct FS_RECTF {
  float left, top, right, bottom;
};
struct FS_SIZEF {
  float width, height;
};
struct FS_QUADPOINTSF {
  float x1, y1, x2, y2, x3, y3, x4, y4;
};
struct FPDF_LIBRARY_CONFIG {
  int version;
  const char** user_font_paths;
  void* isolate;
  unsigned int v8_embedder_slot;
  void* platform;
  int renderer;
};
struct FPDF_FILEWRITE {
  int version;
  int (*WriteBlock)(FPDF_FILEWRITE* self, const void* data, unsigned long size);
};
struct FPDF_FILEACCESS {
  unsigned long length;
  int (*GetBlock)(void* param, unsigned long position, unsigned char* buffer, unsigned long size);
  void* param;
};
struct IFSDK_PAUSE {
  int version;
  FPDF_BOOL (*NeedToPauseNow)(IFSDK_PAUSE* self);
  void* user;
};
/// Version 1: every callback may be absent.
struct FPDF_FORMFILLINFO {
  int version;
  void* callbacks[15];
  void* js_platform;
  FPDF_BOOL xfa_disabled;
  void* xfa_callbacks[17];
};

enum : int {
  FPDF_ANNOT = 0x01,
  FPDF_PRINTING = 0x800,

  FPDFBitmap_BGRx = 3,
  FPDFBitmap_BGRA = 4,

  FPDF_MATCHCASE = 1,
  FPDF_MATCHWHOLEWORD = 2,

  FPDF_RENDER_TOBECONTINUED = 1,

  FPDF_ERR_FILE = 2,
  FPDF_ERR_PASSWORD = 4,
  FPDF_ERR_SECURITY = 5,

  FPDF_REMOVE_SECURITY = 3,

  PDFACTION_GOTO = 1,
  PDFACTION_URI = 3,

  FPDF_PAGEOBJ_TEXT = 1,
  FPDF_PAGEOBJ_PATH = 2,
  FPDF_PAGEOBJ_IMAGE = 3,
  FPDF_PAGEOBJ_FORM = 5,
  FPDF_SEGMENT_BEZIERTO = 1,  // three of them for a curve
  FPDF_SEGMENT_MOVETO = 2,

  FPDF_ANNOT_LINK = 2,
  FPDF_ANNOT_WIDGET = 20,
};

// clang-format off
// Library and documents
#define KELVO_PDFIUM_LIBRARY_AND_DOCUMENTS(F) \
  F(void, FORM_OnAfterLoadPage, (FPDF_PAGE page, FPDF_FORMHANDLE hHandle)) \
  F(void, FORM_OnBeforeClosePage, (FPDF_PAGE page, FPDF_FORMHANDLE hHandle)) \
  F(int, FPDF_GetFormType, (FPDF_DOCUMENT document)) \
  F(void, FPDF_CloseDocument, (FPDF_DOCUMENT document)) \
  F(FPDF_BOOL, FPDF_CopyViewerPreferences, (FPDF_DOCUMENT dest_doc, FPDF_DOCUMENT src_doc)) \
  F(FPDF_DOCUMENT, FPDF_CreateNewDocument, ()) \
  F(void, FPDF_FFLDraw, (FPDF_FORMHANDLE hHandle, FPDF_BITMAP bitmap, FPDF_PAGE page, int \
    start_x, int start_y, int size_x, int size_y, int rotate, int flags)) \
  F(unsigned long, FPDF_GetDocPermissions, (FPDF_DOCUMENT document)) \
  F(unsigned long, FPDF_GetDocUserPermissions, (FPDF_DOCUMENT document)) \
  F(unsigned long, FPDF_GetLastError, ()) \
  F(unsigned long, FPDF_GetMetaText, (FPDF_DOCUMENT document, FPDF_BYTESTRING tag, void* buffer, \
    unsigned long buflen)) \
  F(int, FPDF_GetSecurityHandlerRevision, (FPDF_DOCUMENT document)) \
  F(FPDF_SYSFONTINFO*, FPDF_GetDefaultSystemFontInfo, ()) \
  F(void, FPDF_InitLibraryWithConfig, (const FPDF_LIBRARY_CONFIG* config)) \
  F(FPDF_DOCUMENT, FPDF_LoadCustomDocument, (FPDF_FILEACCESS* pFileAccess, FPDF_BYTESTRING \
    password)) \
  F(FPDF_DOCUMENT, FPDF_LoadMemDocument64, (const void* data_buf, size_t size, FPDF_BYTESTRING \
    password)) \
  F(FPDF_BOOL, FPDF_SaveAsCopy, (FPDF_DOCUMENT document, FPDF_FILEWRITE* pFileWrite, FPDF_DWORD \
    flags)) \
  F(FPDF_BOOL, FPDF_SaveWithVersion, (FPDF_DOCUMENT document, FPDF_FILEWRITE* pFileWrite, \
    FPDF_DWORD flags, int fileVersion)) \
  F(void, FPDF_SetSystemFontInfo, (FPDF_SYSFONTINFO* info)) \
  F(void, FPDF_StructTree_Close, (FPDF_STRUCTTREE struct_tree)) \
  F(unsigned long, FPDF_VIEWERREF_GetName, (FPDF_DOCUMENT document, FPDF_BYTESTRING key, char* \
    buffer, unsigned long length)) \
  F(FPDF_BOOL, FPDFAttachment_GetFile, (FPDF_ATTACHMENT attachment, void* buffer, unsigned long \
    buflen, unsigned long* out_buflen)) \
  F(unsigned long, FPDFAttachment_GetName, (FPDF_ATTACHMENT attachment, FPDF_WCHAR* buffer, \
    unsigned long buflen)) \
  F(FPDF_BOOL, FPDFAttachment_SetFile, (FPDF_ATTACHMENT attachment, FPDF_DOCUMENT document, \
    const void* contents, unsigned long len)) \
  F(FPDF_ATTACHMENT, FPDFDoc_AddAttachment, (FPDF_DOCUMENT document, FPDF_WIDESTRING name)) \
  F(void, FPDFDOC_ExitFormFillEnvironment, (FPDF_FORMHANDLE hHandle)) \
  F(FPDF_ATTACHMENT, FPDFDoc_GetAttachment, (FPDF_DOCUMENT document, int index)) \
  F(int, FPDFDoc_GetAttachmentCount, (FPDF_DOCUMENT document)) \
  F(FPDF_FORMHANDLE, FPDFDOC_InitFormFillEnvironment, (FPDF_DOCUMENT document, \
    FPDF_FORMFILLINFO* formInfo))

// Pages and pictures
#define KELVO_PDFIUM_PAGES_AND_PICTURES(F) \
  F(void, FPDF_ClosePage, (FPDF_PAGE page)) \
  F(FPDF_BOOL, FPDF_DeviceToPage, (FPDF_PAGE page, int start_x, int start_y, int size_x, int \
    size_y, int rotate, int device_x, int device_y, double* page_x, double* page_y)) \
  F(FPDF_BOOL, FPDF_GetPageBoundingBox, (FPDF_PAGE page, FS_RECTF* rect)) \
  F(int, FPDF_GetPageCount, (FPDF_DOCUMENT document)) \
  F(float, FPDF_GetPageHeightF, (FPDF_PAGE page)) \
  F(unsigned long, FPDF_GetPageLabel, (FPDF_DOCUMENT document, int page_index, void* buffer, \
    unsigned long buflen)) \
  F(FPDF_BOOL, FPDF_GetPageSizeByIndexF, (FPDF_DOCUMENT document, int page_index, FS_SIZEF* \
    size)) \
  F(float, FPDF_GetPageWidthF, (FPDF_PAGE page)) \
  F(FPDF_BOOL, FPDF_ImportPages, (FPDF_DOCUMENT dest_doc, FPDF_DOCUMENT src_doc, FPDF_BYTESTRING \
    pagerange, int index)) \
  F(FPDF_BOOL, FPDF_ImportPagesByIndex, (FPDF_DOCUMENT dest_doc, FPDF_DOCUMENT src_doc, const \
    int* page_indices, unsigned long length, int index)) \
  F(FPDF_PAGE, FPDF_LoadPage, (FPDF_DOCUMENT document, int page_index)) \
  F(FPDF_BOOL, FPDF_MovePages, (FPDF_DOCUMENT document, const int* page_indices, unsigned long \
    page_indices_len, int dest_page_index)) \
  F(FPDF_BOOL, FPDF_PageToDevice, (FPDF_PAGE page, int start_x, int start_y, int size_x, int \
    size_y, int rotate, double page_x, double page_y, int* device_x, int* device_y)) \
  F(void, FPDF_RenderPageBitmap, (FPDF_BITMAP bitmap, FPDF_PAGE page, int start_x, int start_y, \
    int size_x, int size_y, int rotate, int flags)) \
  F(int, FPDF_RenderPageBitmap_Start, (FPDF_BITMAP bitmap, FPDF_PAGE page, int start_x, int \
    start_y, int size_x, int size_y, int rotate, int flags, IFSDK_PAUSE* pause)) \
  F(int, FPDF_RenderPage_Continue, (FPDF_PAGE page, IFSDK_PAUSE* pause)) \
  F(void, FPDF_RenderPage_Close, (FPDF_PAGE page)) \
  F(void, FPDF_RenderPageBitmapWithMatrix, (FPDF_BITMAP bitmap, FPDF_PAGE page, const FS_MATRIX* \
    matrix, const FS_RECTF* clipping, int flags)) \
  F(FPDF_BITMAP, FPDFBitmap_CreateEx, (int width, int height, int format, void* first_scan, int \
    stride)) \
  F(void, FPDFBitmap_Destroy, (FPDF_BITMAP bitmap)) \
  F(FPDF_BOOL, FPDFBitmap_FillRect, (FPDF_BITMAP bitmap, int left, int top, int width, int \
    height, FPDF_DWORD color)) \
  F(void*, FPDFBitmap_GetBuffer, (FPDF_BITMAP bitmap)) \
  F(int, FPDFBitmap_GetFormat, (FPDF_BITMAP bitmap)) \
  F(int, FPDFBitmap_GetHeight, (FPDF_BITMAP bitmap)) \
  F(int, FPDFBitmap_GetWidth, (FPDF_BITMAP bitmap)) \
  F(void, FPDFPage_CloseAnnot, (FPDF_ANNOTATION annot)) \
  F(int, FPDFPage_CountObjects, (FPDF_PAGE page)) \
  F(FPDF_ANNOTATION, FPDFPage_CreateAnnot, (FPDF_PAGE page, FPDF_ANNOTATION_SUBTYPE subtype)) \
  F(void, FPDFPage_Delete, (FPDF_DOCUMENT document, int page_index)) \
  F(int, FPDFPage_Flatten, (FPDF_PAGE page, int nFlag)) \
  F(FPDF_BOOL, FPDFPage_GenerateContent, (FPDF_PAGE page)) \
  F(FPDF_ANNOTATION, FPDFPage_GetAnnot, (FPDF_PAGE page, int index)) \
  F(int, FPDFPage_GetAnnotCount, (FPDF_PAGE page)) \
  F(int, FPDFPage_GetAnnotIndex, (FPDF_PAGE page, FPDF_ANNOTATION annot)) \
  F(FPDF_BOOL, FPDFPage_GetCropBox, (FPDF_PAGE page, float* left, float* bottom, float* right, \
    float* top)) \
  F(FPDF_BOOL, FPDFPage_GetMediaBox, (FPDF_PAGE page, float* left, float* bottom, float* right, \
    float* top)) \
  F(FPDF_PAGEOBJECT, FPDFPage_GetObject, (FPDF_PAGE page, int index)) \
  F(int, FPDFPage_GetRotation, (FPDF_PAGE page)) \
  F(void, FPDFPage_InsertObject, (FPDF_PAGE page, FPDF_PAGEOBJECT page_object)) \
  F(FPDF_BOOL, FPDFPage_InsertObjectAtIndex, (FPDF_PAGE page, FPDF_PAGEOBJECT page_object, \
    size_t index)) \
  F(FPDF_PAGE, FPDFPage_New, (FPDF_DOCUMENT document, int page_index, double width, double \
    height)) \
  F(FPDF_BOOL, FPDFPage_RemoveAnnot, (FPDF_PAGE page, int index)) \
  F(FPDF_BOOL, FPDFPage_RemoveObject, (FPDF_PAGE page, FPDF_PAGEOBJECT page_object)) \
  F(void, FPDFPage_SetCropBox, (FPDF_PAGE page, float left, float bottom, float right, float \
    top)) \
  F(void, FPDFPage_SetMediaBox, (FPDF_PAGE page, float left, float bottom, float right, float \
    top)) \
  F(void, FPDFPage_SetRotation, (FPDF_PAGE page, int rotate))

// Text
#define KELVO_PDFIUM_TEXT(F) \
  F(void, FPDFText_ClosePage, (FPDF_TEXTPAGE text_page)) \
  F(int, FPDFText_CountChars, (FPDF_TEXTPAGE text_page)) \
  F(int, FPDFText_CountRects, (FPDF_TEXTPAGE text_page, int start_index, int count)) \
  F(void, FPDFText_FindClose, (FPDF_SCHHANDLE handle)) \
  F(FPDF_BOOL, FPDFText_FindNext, (FPDF_SCHHANDLE handle)) \
  F(FPDF_SCHHANDLE, FPDFText_FindStart, (FPDF_TEXTPAGE text_page, FPDF_WIDESTRING findwhat, \
    unsigned long flags, int start_index)) \
  F(int, FPDFText_GetBoundedText, (FPDF_TEXTPAGE text_page, double left, double top, double \
    right, double bottom, unsigned short* buffer, int buflen)) \
  F(FPDF_BOOL, FPDFText_GetCharBox, (FPDF_TEXTPAGE text_page, int index, double* left, double* \
    right, double* bottom, double* top)) \
  F(FPDF_BOOL, FPDFText_GetCharOrigin, (FPDF_TEXTPAGE text_page, int index, double* x, double* \
    y)) \
  F(unsigned long, FPDFText_GetFontInfo, (FPDF_TEXTPAGE text_page, int index, void* buffer, \
    unsigned long buflen, int* flags)) \
  F(double, FPDFText_GetFontSize, (FPDF_TEXTPAGE text_page, int index)) \
  F(int, FPDFText_GetFontWeight, (FPDF_TEXTPAGE text_page, int index)) \
  F(FPDF_BOOL, FPDFText_GetLooseCharBox, (FPDF_TEXTPAGE text_page, int index, FS_RECTF* rect)) \
  F(FPDF_BOOL, FPDFText_GetMatrix, (FPDF_TEXTPAGE text_page, int index, FS_MATRIX* matrix)) \
  F(FPDF_BOOL, FPDFText_GetRect, (FPDF_TEXTPAGE text_page, int rect_index, double* left, double* \
    top, double* right, double* bottom)) \
  F(int, FPDFText_GetSchCount, (FPDF_SCHHANDLE handle)) \
  F(int, FPDFText_GetSchResultIndex, (FPDF_SCHHANDLE handle)) \
  F(int, FPDFText_GetText, (FPDF_TEXTPAGE text_page, int start_index, int count, unsigned short* \
    result)) \
  F(FPDF_PAGEOBJECT, FPDFText_GetTextObject, (FPDF_TEXTPAGE text_page, int index)) \
  F(unsigned int, FPDFText_GetUnicode, (FPDF_TEXTPAGE text_page, int index)) \
  F(int, FPDFText_HasUnicodeMapError, (FPDF_TEXTPAGE text_page, int index)) \
  F(int, FPDFText_IsGenerated, (FPDF_TEXTPAGE text_page, int index)) \
  F(int, FPDFText_IsHyphen, (FPDF_TEXTPAGE text_page, int index)) \
  F(FPDF_FONT, FPDFText_LoadFont, (FPDF_DOCUMENT document, const uint8_t* data, uint32_t size, \
    int font_type, FPDF_BOOL cid)) \
  F(FPDF_TEXTPAGE, FPDFText_LoadPage, (FPDF_PAGE page)) \
  F(FPDF_FONT, FPDFText_LoadStandardFont, (FPDF_DOCUMENT document, FPDF_BYTESTRING font)) \
  F(FPDF_BOOL, FPDFText_SetPositions, (FPDF_PAGEOBJECT text_object, const float* positions, \
    size_t count)) \
  F(FPDF_BOOL, FPDFText_SetText, (FPDF_PAGEOBJECT text_object, FPDF_WIDESTRING text))

// Bookmarks, links, annotations
#define KELVO_PDFIUM_BOOKMARKS_LINKS_ANNOTATIONS(F) \
  F(FPDF_BOOL, FPDFLink_Enumerate, (FPDF_PAGE page, int* start_pos, FPDF_LINK* link)) \
  F(FPDF_BOOL, FPDFLink_GetAnnotRect, (FPDF_LINK link, FS_RECTF* rect)) \
  F(FPDF_DEST, FPDFAction_GetDest, (FPDF_DOCUMENT document, FPDF_ACTION action)) \
  F(unsigned long, FPDFAction_GetType, (FPDF_ACTION action)) \
  F(unsigned long, FPDFAction_GetURIPath, (FPDF_DOCUMENT document, FPDF_ACTION action, void* \
    buffer, unsigned long buflen)) \
  F(FPDF_BOOL, FPDFAnnot_AppendObject, (FPDF_ANNOTATION annot, FPDF_PAGEOBJECT obj)) \
  F(FPDF_BOOL, FPDFAnnot_GetColor, (FPDF_ANNOTATION annot, FPDFANNOT_COLORTYPE type, unsigned \
    int* R, unsigned int* G, unsigned int* B, unsigned int* A)) \
  F(unsigned long, FPDFAnnot_GetAP, (FPDF_ANNOTATION annot, int appearanceMode, FPDF_WCHAR* \
    buffer, unsigned long buflen)) \
  F(int, FPDFAnnot_GetFlags, (FPDF_ANNOTATION annot)) \
  F(int, FPDFAnnot_GetFormFieldType, (FPDF_FORMHANDLE hHandle, FPDF_ANNOTATION annot)) \
  F(FPDF_ANNOTATION, FPDFAnnot_GetLinkedAnnot, (FPDF_ANNOTATION annot, FPDF_BYTESTRING key)) \
  F(FPDF_BOOL, FPDFAnnot_GetRect, (FPDF_ANNOTATION annot, FS_RECTF* rect)) \
  F(unsigned long, FPDFAnnot_GetStringValue, (FPDF_ANNOTATION annot, FPDF_BYTESTRING key, \
    FPDF_WCHAR* buffer, unsigned long buflen)) \
  F(FPDF_ANNOTATION_SUBTYPE, FPDFAnnot_GetSubtype, (FPDF_ANNOTATION annot)) \
  F(FPDF_BOOL, FPDFAnnot_HasKey, (FPDF_ANNOTATION annot, FPDF_BYTESTRING key)) \
  F(FPDF_BOOL, FPDFAnnot_SetAP, (FPDF_ANNOTATION annot, int appearanceMode, FPDF_WIDESTRING \
    value)) \
  F(FPDF_BOOL, FPDFAnnot_SetColor, (FPDF_ANNOTATION annot, FPDFANNOT_COLORTYPE type, unsigned \
    int R, unsigned int G, unsigned int B, unsigned int A)) \
  F(FPDF_BOOL, FPDFAnnot_SetFlags, (FPDF_ANNOTATION annot, int flags)) \
  F(FPDF_BOOL, FPDFAnnot_SetRect, (FPDF_ANNOTATION annot, const FS_RECTF* rect)) \
  F(FPDF_BOOL, FPDFAnnot_SetStringValue, (FPDF_ANNOTATION annot, FPDF_BYTESTRING key, \
    FPDF_WIDESTRING value)) \
  F(FPDF_ACTION, FPDFBookmark_GetAction, (FPDF_BOOKMARK bookmark)) \
  F(FPDF_DEST, FPDFBookmark_GetDest, (FPDF_DOCUMENT document, FPDF_BOOKMARK bookmark)) \
  F(FPDF_BOOKMARK, FPDFBookmark_GetFirstChild, (FPDF_DOCUMENT document, FPDF_BOOKMARK bookmark)) \
  F(FPDF_BOOKMARK, FPDFBookmark_GetNextSibling, (FPDF_DOCUMENT document, FPDF_BOOKMARK bookmark)) \
  F(unsigned long, FPDFBookmark_GetTitle, (FPDF_BOOKMARK bookmark, void* buffer, unsigned long \
    buflen)) \
  F(int, FPDFDest_GetDestPageIndex, (FPDF_DOCUMENT document, FPDF_DEST dest)) \
  F(FPDF_BOOL, FPDFDest_GetLocationInPage, (FPDF_DEST dest, FPDF_BOOL* hasXVal, FPDF_BOOL* \
    hasYVal, FPDF_BOOL* hasZoomVal, float* x, float* y, float* zoom)) \
  F(FPDF_ACTION, FPDFLink_GetAction, (FPDF_LINK link)) \
  F(FPDF_DEST, FPDFLink_GetDest, (FPDF_DOCUMENT document, FPDF_LINK link))

// Page objects
#define KELVO_PDFIUM_PAGE_OBJECTS(F) \
  F(unsigned long, FPDFImageObj_GetImageDataRaw, (FPDF_PAGEOBJECT image_object, void* buffer, \
    unsigned long buflen)) \
  F(void, FPDFFont_Close, (FPDF_FONT font)) \
  F(size_t, FPDFFont_GetBaseFontName, (FPDF_FONT font, char* buffer, size_t length)) \
  F(size_t, FPDFFont_GetFamilyName, (FPDF_FONT font, char* buffer, size_t length)) \
  F(int, FPDFFont_GetFlags, (FPDF_FONT font)) \
  F(FPDF_BOOL, FPDFFont_GetFontData, (FPDF_FONT font, uint8_t* buffer, size_t buflen, size_t* \
    out_buflen)) \
  F(FPDF_GLYPHPATH, FPDFFont_GetGlyphPath, (FPDF_FONT font, uint32_t glyph, float font_size)) \
  F(FPDF_BOOL, FPDFFont_GetGlyphWidth, (FPDF_FONT font, uint32_t glyph, float font_size, float* \
    width)) \
  F(int, FPDFFont_GetIsEmbedded, (FPDF_FONT font)) \
  F(FPDF_BOOL, FPDFFont_GetItalicAngle, (FPDF_FONT font, int* angle)) \
  F(int, FPDFFont_GetWeight, (FPDF_FONT font)) \
  F(int, FPDFFormObj_CountObjects, (FPDF_PAGEOBJECT form_object)) \
  F(FPDF_PAGEOBJECT, FPDFFormObj_GetObject, (FPDF_PAGEOBJECT form_object, unsigned long index)) \
  F(int, FPDFGlyphPath_CountGlyphSegments, (FPDF_GLYPHPATH glyphpath)) \
  F(FPDF_PATHSEGMENT, FPDFGlyphPath_GetGlyphPathSegment, (FPDF_GLYPHPATH glyphpath, int index)) \
  F(FPDF_BOOL, FPDFImageObj_LoadJpegFileInline, (FPDF_PAGE* pages, int count, FPDF_PAGEOBJECT \
    image_object, FPDF_FILEACCESS* file_access)) \
  F(FPDF_BOOL, FPDFImageObj_SetBitmap, (FPDF_PAGE* pages, int count, FPDF_PAGEOBJECT \
    image_object, FPDF_BITMAP bitmap)) \
  F(FPDF_PAGEOBJECTMARK, FPDFPageObj_AddMark, (FPDF_PAGEOBJECT page_object, FPDF_BYTESTRING \
    name)) \
  F(int, FPDFPageObj_CountMarks, (FPDF_PAGEOBJECT page_object)) \
  F(FPDF_PAGEOBJECT, FPDFPageObj_CreateNewPath, (float x, float y)) \
  F(FPDF_PAGEOBJECT, FPDFPageObj_CreateTextObj, (FPDF_DOCUMENT document, FPDF_FONT font, float \
    font_size)) \
  F(void, FPDFPageObj_Destroy, (FPDF_PAGEOBJECT page_object)) \
  F(FPDF_BOOL, FPDFPageObj_GetBounds, (FPDF_PAGEOBJECT page_object, float* left, float* bottom, \
    float* right, float* top)) \
  F(FPDF_BOOL, FPDFPageObj_GetFillColor, (FPDF_PAGEOBJECT page_object, unsigned int* R, unsigned \
    int* G, unsigned int* B, unsigned int* A)) \
  F(FPDF_PAGEOBJECTMARK, FPDFPageObj_GetMark, (FPDF_PAGEOBJECT page_object, unsigned long index)) \
  F(FPDF_BOOL, FPDFPageObj_GetMatrix, (FPDF_PAGEOBJECT page_object, FS_MATRIX* matrix)) \
  F(FPDF_BOOL, FPDFPageObj_GetRotatedBounds, (FPDF_PAGEOBJECT page_object, FS_QUADPOINTSF* \
    quad_points)) \
  F(FPDF_BOOL, FPDFPageObj_GetStrokeColor, (FPDF_PAGEOBJECT page_object, unsigned int* R, \
    unsigned int* G, unsigned int* B, unsigned int* A)) \
  F(FPDF_BOOL, FPDFPageObj_GetStrokeWidth, (FPDF_PAGEOBJECT page_object, float* width)) \
  F(int, FPDFPageObj_GetType, (FPDF_PAGEOBJECT page_object)) \
  F(FPDF_PAGEOBJECT, FPDFPageObj_NewImageObj, (FPDF_DOCUMENT document)) \
  F(FPDF_PAGEOBJECT, FPDFPageObj_NewTextObj, (FPDF_DOCUMENT document, FPDF_BYTESTRING font, \
    float font_size)) \
  F(void, FPDFPageObj_SetBlendMode, (FPDF_PAGEOBJECT page_object, FPDF_BYTESTRING blend_mode)) \
  F(FPDF_BOOL, FPDFPageObj_SetFillColor, (FPDF_PAGEOBJECT page_object, unsigned int R, unsigned \
    int G, unsigned int B, unsigned int A)) \
  F(FPDF_BOOL, FPDFPageObj_SetLineCap, (FPDF_PAGEOBJECT page_object, int line_cap)) \
  F(FPDF_BOOL, FPDFPageObj_SetLineJoin, (FPDF_PAGEOBJECT page_object, int line_join)) \
  F(FPDF_BOOL, FPDFPageObj_SetMatrix, (FPDF_PAGEOBJECT page_object, const FS_MATRIX* matrix)) \
  F(FPDF_BOOL, FPDFPageObj_SetStrokeColor, (FPDF_PAGEOBJECT page_object, unsigned int R, \
    unsigned int G, unsigned int B, unsigned int A)) \
  F(FPDF_BOOL, FPDFPageObj_SetStrokeWidth, (FPDF_PAGEOBJECT page_object, float width)) \
  F(void, FPDFPageObj_Transform, (FPDF_PAGEOBJECT page_object, double a, double b, double c, \
    double d, double e, double f)) \
  F(FPDF_BOOL, FPDFPageObjMark_GetParamStringValue, (FPDF_PAGEOBJECTMARK mark, FPDF_BYTESTRING \
    key, FPDF_WCHAR* buffer, unsigned long buflen, unsigned long* out_buflen)) \
  F(FPDF_BOOL, FPDFPageObjMark_SetStringParam, (FPDF_DOCUMENT document, FPDF_PAGEOBJECT \
    page_object, FPDF_PAGEOBJECTMARK mark, FPDF_BYTESTRING key, FPDF_BYTESTRING value)) \
  F(FPDF_BOOL, FPDFPath_BezierTo, (FPDF_PAGEOBJECT path, float x1, float y1, float x2, float y2, \
    float x3, float y3)) \
  F(FPDF_BOOL, FPDFPath_Close, (FPDF_PAGEOBJECT path)) \
  F(int, FPDFPath_CountSegments, (FPDF_PAGEOBJECT path)) \
  F(FPDF_BOOL, FPDFPath_GetDrawMode, (FPDF_PAGEOBJECT path, int* fillmode, FPDF_BOOL* stroke)) \
  F(FPDF_PATHSEGMENT, FPDFPath_GetPathSegment, (FPDF_PAGEOBJECT path, int index)) \
  F(FPDF_BOOL, FPDFPath_LineTo, (FPDF_PAGEOBJECT path, float x, float y)) \
  F(FPDF_BOOL, FPDFPath_MoveTo, (FPDF_PAGEOBJECT path, float x, float y)) \
  F(FPDF_BOOL, FPDFPath_SetDrawMode, (FPDF_PAGEOBJECT path, int fillmode, FPDF_BOOL stroke)) \
  F(FPDF_BOOL, FPDFPathSegment_GetClose, (FPDF_PATHSEGMENT segment)) \
  F(FPDF_BOOL, FPDFPathSegment_GetPoint, (FPDF_PATHSEGMENT segment, float* x, float* y)) \
  F(int, FPDFPathSegment_GetType, (FPDF_PATHSEGMENT segment)) \
  F(FPDF_FONT, FPDFTextObj_GetFont, (FPDF_PAGEOBJECT text)) \
  F(FPDF_BOOL, FPDFTextObj_GetFontSize, (FPDF_PAGEOBJECT text, float* size)) \
  F(unsigned long, FPDFTextObj_GetText, (FPDF_PAGEOBJECT text_object, FPDF_TEXTPAGE text_page, \
    FPDF_WCHAR* buffer, unsigned long length)) \
  F(FPDF_TEXT_RENDERMODE, FPDFTextObj_GetTextRenderMode, (FPDF_PAGEOBJECT text)) \
  F(FPDF_BOOL, FPDFTextObj_SetTextRenderMode, (FPDF_PAGEOBJECT text, FPDF_TEXT_RENDERMODE \
    render_mode))
// clang-format on

#define KELVO_PDFIUM_FUNCTIONS(F)             \
  KELVO_PDFIUM_LIBRARY_AND_DOCUMENTS(F)       \
  KELVO_PDFIUM_PAGES_AND_PICTURES(F)          \
  KELVO_PDFIUM_TEXT(F)                        \
  KELVO_PDFIUM_BOOKMARKS_LINKS_ANNOTATIONS(F) \
  KELVO_PDFIUM_PAGE_OBJECTS(F)

struct Pdfium {
#define KELVO_PDFIUM_MEMBER(result, name, parameters) result(*name) parameters = nullptr;
  KELVO_PDFIUM_FUNCTIONS(KELVO_PDFIUM_MEMBER)
#undef KELVO_PDFIUM_MEMBER
};

/// Filled by load_library, before the engine thread serves its first request.
extern Pdfium pdfium;

/// Loads PDFium from the program's private library folder, after checking that the file is the
/// build this program was made for. Every failure is `Unavailable`. Once, on the engine thread.
Result<void, EngineError> load_library();

}  // namespace pdf_editor::engine
