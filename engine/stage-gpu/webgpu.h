// The part of the GPU library's C interface that the engine uses. The library has no header file, so it is
// declared here. A wrong number or a misplaced field is easy to spot, since the library's messages name it.
//
// The numbers are valid for the library version pinned in package.json; texture formats change between
// versions.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

// Objects are reference-counted: the result of a create function must be given back with a Release.
typedef struct WGPUInstanceImpl* WGPUInstance;
// Each handle points to a struct of its own that is only declared, so the compiler refuses a
// texture where a buffer is expected.
typedef struct WGPUAdapterImpl* WGPUAdapter;
typedef struct WGPUDeviceImpl* WGPUDevice;
typedef struct WGPUQueueImpl* WGPUQueue;
typedef struct WGPUBufferImpl* WGPUBuffer;
typedef struct WGPUTextureImpl* WGPUTexture;
typedef struct WGPUTextureViewImpl* WGPUTextureView;
typedef struct WGPUShaderModuleImpl* WGPUShaderModule;
typedef struct WGPUBindGroupImpl* WGPUBindGroup;
typedef struct WGPUBindGroupLayoutImpl* WGPUBindGroupLayout;
typedef struct WGPUPipelineLayoutImpl* WGPUPipelineLayout;
typedef struct WGPURenderPipelineImpl* WGPURenderPipeline;
typedef struct WGPUComputePipelineImpl* WGPUComputePipeline;
typedef struct WGPUCommandEncoderImpl* WGPUCommandEncoder;
typedef struct WGPUCommandBufferImpl* WGPUCommandBuffer;
typedef struct WGPURenderPassEncoderImpl* WGPURenderPassEncoder;
typedef struct WGPUComputePassEncoderImpl* WGPUComputePassEncoder;
typedef struct WGPUSamplerImpl* WGPUSampler;  // never created, since shaders do their own filtering

// Four bytes wide, unlike a C++ bool. Using bool in a struct or a signature would break the match
// with the library.
typedef uint32_t WGPUBool;
typedef uint64_t WGPUFlags;

enum WGPUStatus : uint32_t { WGPUStatus_Success = 1 };
enum WGPUWaitStatus : uint32_t { WGPUWaitStatus_Success = 1, WGPUWaitStatus_TimedOut = 2 };
// One enum can serve several kinds of request because each status is a 32-bit number and 1 means
// success in all of them.
enum WGPURequestStatus : uint32_t { WGPURequestStatus_Success = 1 };  // of adapters, devices, maps and scopes
// WaitAnyOnly runs the callback only inside wgpuInstanceWaitAny, AllowProcessEvents also inside
// wgpuInstanceProcessEvents, and AllowSpontaneous at any moment, possibly on another thread, so
// such a callback must guard what it shares.
enum WGPUCallbackMode : uint32_t {
    WGPUCallbackMode_WaitAnyOnly = 1,
    WGPUCallbackMode_AllowProcessEvents = 2,
    WGPUCallbackMode_AllowSpontaneous = 3,
};
// Must be requested when the instance is created. Without it, wgpuInstanceWaitAny refuses any
// timeout other than zero.
enum WGPUInstanceFeature : uint32_t { WGPUInstanceFeature_TimedWaitAny = 1 };
enum WGPUFeatureLevel : uint32_t { WGPUFeatureLevel_Core = 2 };
enum WGPUPowerPreference : uint32_t { WGPUPowerPreference_HighPerformance = 2 };
enum WGPUBackend : uint32_t { WGPUBackend_Undefined = 0, WGPUBackend_Vulkan = 6 };
enum WGPUAdapterType : uint32_t { WGPUAdapterType_CPU = 3 };
// Chooses what an error scope catches. These numbers are not those of WGPUErrorType: validation is
// 1 here and 2 there, so never cast one to the other.
enum WGPUErrorFilter : uint32_t {
    WGPUErrorFilter_Validation = 1,
    WGPUErrorFilter_OutOfMemory = 2,
    WGPUErrorFilter_Internal = 3,
};
enum WGPUErrorType : uint32_t {
    WGPUErrorType_NoError = 1,
    WGPUErrorType_Validation = 2,
    WGPUErrorType_OutOfMemory = 3,
    WGPUErrorType_Internal = 4,
    WGPUErrorType_Unknown = 5,
};
// The lost callback also runs after a deliberate wgpuDeviceDestroy, with Destroyed, so a handler
// must look at the reason before it reports a failure.
enum WGPUDeviceLostReason : uint32_t {
    WGPUDeviceLostReason_Unknown = 1,
    WGPUDeviceLostReason_Destroyed = 2,
    WGPUDeviceLostReason_CallbackCancelled = 3,
    WGPUDeviceLostReason_FailedCreation = 4,
};
enum WGPUSType : uint32_t { WGPUSType_ShaderSourceWGSL = 2 };

// The gaps are formats that are not declared. The names give the channels in memory order and
// their bits, and Unorm maps the integer range to 0 to 1, so a byte of 255 reads as 1.0 in a
// shader.
enum WGPUTextureFormat : uint32_t {
    WGPUTextureFormat_Undefined = 0,
    WGPUTextureFormat_R8Unorm = 1,
    WGPUTextureFormat_R16Float = 7,
    WGPUTextureFormat_RG8Unorm = 8,
    WGPUTextureFormat_R32Float = 12,
    WGPUTextureFormat_R32Uint = 13,
    WGPUTextureFormat_RG16Float = 17,
    WGPUTextureFormat_RGBA8Unorm = 18,
    WGPUTextureFormat_BGRA8Unorm = 23,
    WGPUTextureFormat_RGBA16Float = 34,
    WGPUTextureFormat_RGBA32Float = 35,
    WGPUTextureFormat_Depth32Float = 42,
};
enum WGPUTextureDimension : uint32_t {
    WGPUTextureDimension_1D = 1,
    WGPUTextureDimension_2D = 2,
    WGPUTextureDimension_3D = 3,
};
enum WGPUTextureViewDimension : uint32_t {
    WGPUTextureViewDimension_Undefined = 0,
    WGPUTextureViewDimension_2D = 2
};
enum WGPUTextureAspect : uint32_t { WGPUTextureAspect_All = 1 };
// Shaders may load single texels of such a texture but not use a filtering sampler on it. That
// also admits 32-bit float formats, which are not filterable by default.
enum WGPUTextureSampleType : uint32_t { WGPUTextureSampleType_UnfilterableFloat = 3 };
enum WGPUBufferBindingType : uint32_t {
    WGPUBufferBindingType_Uniform = 2,
    WGPUBufferBindingType_Storage = 3,
    WGPUBufferBindingType_ReadOnlyStorage = 4,
};
enum WGPUPrimitiveTopology : uint32_t { WGPUPrimitiveTopology_TriangleList = 4 };
enum WGPUFrontFace : uint32_t { WGPUFrontFace_CCW = 1 };
enum WGPUCullMode : uint32_t { WGPUCullMode_None = 1 };
// Load keeps what the target already holds, while Clear first fills it with the attachment's
// clearValue.
enum WGPULoadOp : uint32_t { WGPULoadOp_Load = 1, WGPULoadOp_Clear = 2 };
enum WGPUStoreOp : uint32_t { WGPUStoreOp_Store = 1, WGPUStoreOp_Discard = 2 };

// One bit per use, combined with |: CopySrc and TextureBinding together are 0x05. A texture can
// only be used in the ways named at its creation; wgpuQueueWriteTexture, for one, needs CopyDst.
constexpr WGPUFlags WGPUTextureUsage_CopySrc = 0x01;
constexpr WGPUFlags WGPUTextureUsage_CopyDst = 0x02;
constexpr WGPUFlags WGPUTextureUsage_TextureBinding = 0x04;
constexpr WGPUFlags WGPUTextureUsage_StorageBinding = 0x08;
constexpr WGPUFlags WGPUTextureUsage_RenderAttachment = 0x10;

// By the WebGPU rules MapRead goes only with CopyDst, and MapWrite only with CopySrc. Results in a
// storage buffer therefore have to be copied to a second buffer before the processor can read
// them.
constexpr WGPUFlags WGPUBufferUsage_MapRead = 0x001;
constexpr WGPUFlags WGPUBufferUsage_MapWrite = 0x002;
constexpr WGPUFlags WGPUBufferUsage_CopySrc = 0x004;
constexpr WGPUFlags WGPUBufferUsage_CopyDst = 0x008;
constexpr WGPUFlags WGPUBufferUsage_Uniform = 0x040;
constexpr WGPUFlags WGPUBufferUsage_Storage = 0x080;

constexpr WGPUFlags WGPUMapMode_Read = 1;
constexpr WGPUFlags WGPUShaderStage_Fragment = 2;
constexpr WGPUFlags WGPUColorWriteMask_All = 0xf;
// As the size of a binding, it means everything from the offset to the end of the buffer.
constexpr uint64_t WGPU_WHOLE_SIZE = UINT64_MAX;

// Borrows its text, which must outlive the call that receives it. With the length SIZE_MAX, null
// data means no text and other data must end in a zero.
struct WGPUStringView {
    const char* data = nullptr;
    size_t length = SIZE_MAX;  // up to the terminating zero, or no text at all

    WGPUStringView() = default;
    WGPUStringView(std::string_view text) : data(text.data()), length(text.size()) {}
    WGPUStringView(const std::string& text) : data(text.data()), length(text.size()) {}
    // Leaves the length at SIZE_MAX, so the library looks for the terminating zero itself.
    WGPUStringView(const char* text) : data(text) {}
};

// Header of an extension struct. The library reads `type` to learn which struct the pointer really
// leads to, so the header must be that struct's first member.
struct WGPUChain {
    const WGPUChain* next = nullptr;
    WGPUSType type;
};

struct WGPUFuture {
    uint64_t id = 0;
};
// The library sets `completed` for the futures that are done, which tells them apart when several
// are waited for together.
struct WGPUFutureWaitInfo {
    WGPUFuture future{};
    WGPUBool completed = false;
};

// The library fills this in by position, so the order and width of the fields matter more than
// their names. `next` is not const, unlike in the descriptors, because this struct is an output.
struct WGPULimits {
    WGPUChain* next = nullptr;
    uint32_t maxTextureDimension1D = 0;
    uint32_t maxTextureDimension2D = 0;
    uint32_t maxTextureDimension3D = 0;
    uint32_t maxTextureArrayLayers = 0;
    uint32_t maxBindGroups = 0;
    uint32_t maxBindGroupsPlusVertexBuffers = 0;
    uint32_t maxBindingsPerBindGroup = 0;
    uint32_t maxDynamicUniformBuffersPerPipelineLayout = 0;
    uint32_t maxDynamicStorageBuffersPerPipelineLayout = 0;
    uint32_t maxSampledTexturesPerShaderStage = 0;
    uint32_t maxSamplersPerShaderStage = 0;
    uint32_t maxStorageBuffersPerShaderStage = 0;
    uint32_t maxStorageTexturesPerShaderStage = 0;
    uint32_t maxUniformBuffersPerShaderStage = 0;
    uint64_t maxUniformBufferBindingSize = 0;
    uint64_t maxStorageBufferBindingSize = 0;
    uint32_t minUniformBufferOffsetAlignment = 0;
    uint32_t minStorageBufferOffsetAlignment = 0;
    uint32_t maxVertexBuffers = 0;
    // Must start at a multiple of eight, so on 64-bit platforms four bytes of padding come before
    // it.
    uint64_t maxBufferSize = 0;
    // Must stay even if nobody reads it: the library writes its full struct, and a shorter one
    // would let it write past the end.
    uint32_t more[17] = {};  // limits that the engine never gets close to
};

// Like the other descriptors, it is read during the call, so it and its arrays may live on the
// caller's stack.
struct WGPUInstanceDescriptor {
    const WGPUChain* next = nullptr;
    size_t featureCount = 0;
    const WGPUInstanceFeature* features = nullptr;
    // Pointers to structs that are not declared here are typed as void; null leaves the choice to
    // the library.
    const void* limits = nullptr;
};

// The strings belong to the library and last until wgpuAdapterInfoFreeMembers, so copy the ones
// that are needed longer.
struct WGPUAdapterInfo {
    WGPUChain* next = nullptr;
    WGPUStringView vendor{}, architecture{}, device{}, description{};
    WGPUBackend backend = WGPUBackend_Undefined;
    WGPUAdapterType type{};
    uint32_t vendorId = 0, deviceId = 0;
    uint32_t subgroupMinSize = 0, subgroupMaxSize = 0;
};

struct WGPUAdapterOptions {
    const WGPUChain* next = nullptr;
    WGPUFeatureLevel featureLevel = WGPUFeatureLevel_Core;
    WGPUPowerPreference powerPreference = WGPUPowerPreference_HighPerformance;
    // True asks for a software adapter, which reports itself as WGPUAdapterType_CPU.
    WGPUBool forceFallbackAdapter = false;
    WGPUBackend backend = WGPUBackend_Undefined;
    const void* surface = nullptr;
};

// How a result is delivered: the callback runs during a wait, or wherever the mode allows.
template <class Callback>
struct WGPUCallbackInfo {
    const WGPUChain* next = nullptr;
    // With this default the callback never runs unless someone waits for the future.
    WGPUCallbackMode mode = WGPUCallbackMode_WaitAnyOnly;
    Callback* callback = nullptr;
    // Both pointers come back unchanged as the last two arguments of the callback, so what they
    // point to must live until it has run.
    void* userdata1 = nullptr;
    void* userdata2 = nullptr;
};
// The callback receives the adapter with its reference and must release it in the end. The message
// is valid only during the callback; the same goes for the callbacks below.
typedef void WGPUAdapterCallback(WGPURequestStatus, WGPUAdapter, WGPUStringView message, void*, void*);
typedef void WGPUDeviceCallback(WGPURequestStatus, WGPUDevice, WGPUStringView message, void*, void*);
typedef void WGPUMapCallback(WGPURequestStatus, WGPUStringView message, void*, void*);
typedef void WGPUWorkDoneCallback(WGPURequestStatus, WGPUStringView message, void*, void*);
// The status tells whether the scope could be popped, and the error type whether it caught
// anything. Success with NoError is the good case.
typedef void WGPUScopeCallback(WGPURequestStatus, WGPUErrorType, WGPUStringView message, void*, void*);
typedef void WGPULostCallback(const WGPUDevice*, WGPUDeviceLostReason, WGPUStringView message, void*, void*);
typedef void WGPUErrorCallback(const WGPUDevice*, WGPUErrorType, WGPUStringView message, void*, void*);

struct WGPUErrorCallbackInfo {  // has no mode, since errors are delivered immediately
    const WGPUChain* next = nullptr;
    WGPUErrorCallback* callback = nullptr;
    void* userdata1 = nullptr;
    void* userdata2 = nullptr;
};

// Also serves as the descriptor of a shader module, whose source hangs on `next`.
struct WGPULabelled {  // for descriptors that contain only a label
    const WGPUChain* next = nullptr;
    WGPUStringView label{};
};

struct WGPUDeviceDescriptor {
    const WGPUChain* next = nullptr;
    WGPUStringView label{};
    size_t featureCount = 0;
    const uint32_t* features = nullptr;
    // Null asks for the default limits, even if the adapter could offer more.
    const WGPULimits* limits = nullptr;
    WGPULabelled queue{};
    // Both callbacks can only be set here, at creation. `error` receives the errors that no error
    // scope catches.
    WGPUCallbackInfo<WGPULostCallback> lost{};
    WGPUErrorCallbackInfo error{};
};

struct WGPUBufferDescriptor {
    const WGPUChain* next = nullptr;
    WGPUStringView label{};
    WGPUFlags usage = 0;
    uint64_t size = 0;
    // True lets the processor fill the buffer before its first use without waiting for a map. The
    // size must then be a multiple of 4, and the buffer must be unmapped before it is used.
    WGPUBool mappedAtCreation = false;
};

// The ones let a flat picture give just its width and height, as write_texture does. A depth of 0
// would cover no texels.
struct WGPUExtent {
    uint32_t width = 1, height = 1, depth = 1;
};
struct WGPUOrigin {
    uint32_t x = 0, y = 0, z = 0;
};

struct WGPUTextureDescriptor {
    const WGPUChain* next = nullptr;
    WGPUStringView label{};
    WGPUFlags usage = 0;
    WGPUTextureDimension dimension = WGPUTextureDimension_2D;
    WGPUExtent size{};
    // Has no usable default: zero is Undefined, which the library rejects.
    WGPUTextureFormat format{};
    uint32_t mipLevelCount = 1;
    uint32_t sampleCount = 1;
    size_t viewFormatCount = 0;
    const WGPUTextureFormat* viewFormats = nullptr;
};

// Attached by putting the address of `chain` in WGPULabelled::next. This works only while `chain`
// is the first member.
struct WGPUShaderSource {
    WGPUChain chain{nullptr, WGPUSType_ShaderSourceWGSL};
    WGPUStringView code{};
};

struct WGPUBufferLayout {
    const WGPUChain* next = nullptr;
    WGPUBufferBindingType type{};  // 0: not a buffer
    WGPUBool hasDynamicOffset = false;
    // 0 puts off the check of the buffer's size from the creation of the bind group to each draw
    // or dispatch.
    uint64_t minBindingSize = 0;
};
// Keeps its place although no samplers are made, because without it the texture part of an entry
// would sit at the wrong offset.
struct WGPUSamplerLayout {
    const WGPUChain* next = nullptr;
    uint32_t type = 0;
};
struct WGPUTextureLayout {
    const WGPUChain* next = nullptr;
    WGPUTextureSampleType sampleType{};  // 0: not a texture
    WGPUTextureViewDimension viewDimension = WGPUTextureViewDimension_Undefined;
    WGPUBool multisampled = false;
};
struct WGPUStorageTextureLayout {
    const WGPUChain* next = nullptr;
    uint32_t access = 0;  // 0: not a storage texture
    WGPUTextureFormat format{};
    WGPUTextureViewDimension viewDimension = WGPUTextureViewDimension_Undefined;
};
// Exactly one of the four parts at the end may be filled in. The zeros in the other three tell the
// library that they do not apply.
struct WGPUBindGroupLayoutEntry {
    const WGPUChain* next = nullptr;
    uint32_t binding = 0;
    // Layouts for any other stage must set this, or the shader there cannot see the binding.
    WGPUFlags visibility = WGPUShaderStage_Fragment;
    uint32_t arraySize = 0;
    WGPUBufferLayout buffer{};
    WGPUSamplerLayout sampler{};
    WGPUTextureLayout texture{};
    WGPUStorageTextureLayout storageTexture{};
};
struct WGPUBindGroupLayoutDescriptor {
    const WGPUChain* next = nullptr;
    WGPUStringView label{};
    size_t entryCount = 0;
    const WGPUBindGroupLayoutEntry* entries = nullptr;
};
struct WGPUPipelineLayoutDescriptor {
    const WGPUChain* next = nullptr;
    WGPUStringView label{};
    size_t bindGroupLayoutCount = 0;
    const WGPUBindGroupLayout* bindGroupLayouts = nullptr;
    uint32_t immediateSize = 0;
};

// One of buffer, sampler and textureView is set, to match the kind in the layout entry with the
// same binding number. Offset and size count only for a buffer.
struct WGPUBindGroupEntry {
    const WGPUChain* next = nullptr;
    uint32_t binding = 0;
    WGPUBuffer buffer = nullptr;
    uint64_t offset = 0;
    uint64_t size = WGPU_WHOLE_SIZE;
    WGPUSampler sampler = nullptr;
    WGPUTextureView textureView = nullptr;
};
struct WGPUBindGroupDescriptor {
    const WGPUChain* next = nullptr;
    WGPUStringView label{};
    WGPUBindGroupLayout layout = nullptr;
    size_t entryCount = 0;
    const WGPUBindGroupEntry* entries = nullptr;
};

// No function declared here sets a vertex buffer, so a vertex shader has to work out its positions
// from the vertex index. Without an entry point, the library takes the module's only one for that
// stage.
struct WGPUVertexState {
    const WGPUChain* next = nullptr;
    WGPUShaderModule module = nullptr;
    WGPUStringView entryPoint{};
    size_t constantCount = 0;
    const void* constants = nullptr;
    size_t bufferCount = 0;
    const void* buffers = nullptr;
};
struct WGPUPrimitiveState {
    const WGPUChain* next = nullptr;
    WGPUPrimitiveTopology topology = WGPUPrimitiveTopology_TriangleList;
    uint32_t stripIndexFormat = 0;
    WGPUFrontFace frontFace = WGPUFrontFace_CCW;
    WGPUCullMode cullMode = WGPUCullMode_None;
    WGPUBool unclippedDepth = false;
};
struct WGPUMultisampleState {
    const WGPUChain* next = nullptr;
    uint32_t count = 1;
    uint32_t mask = UINT32_MAX;
    WGPUBool alphaToCoverage = false;
};
struct WGPUColorTarget {
    const WGPUChain* next = nullptr;
    // Must equal the format of the view attached in the render pass, or the pipeline cannot be
    // used there.
    WGPUTextureFormat format{};
    const void* blend = nullptr;  // null: the result replaces the target
    WGPUFlags writeMask = WGPUColorWriteMask_All;
};
struct WGPUFragmentState {
    const WGPUChain* next = nullptr;
    WGPUShaderModule module = nullptr;
    WGPUStringView entryPoint{};
    size_t constantCount = 0;
    const void* constants = nullptr;
    // The targets match the colour attachments of the pass by index, so count and order must
    // agree.
    size_t targetCount = 0;
    const WGPUColorTarget* targets = nullptr;
};
struct WGPURenderPipelineDescriptor {
    const WGPUChain* next = nullptr;
    WGPUStringView label{};
    WGPUPipelineLayout layout = nullptr;  // null: derived from the shader
    WGPUVertexState vertex{};
    WGPUPrimitiveState primitive{};
    const void* depthStencil = nullptr;
    WGPUMultisampleState multisample{};
    const WGPUFragmentState* fragment = nullptr;
};
struct WGPUComputePipelineDescriptor {
    const WGPUChain* next = nullptr;
    WGPUStringView label{};
    WGPUPipelineLayout layout = nullptr;
    // The library nests the compute stage as a struct with its own chain pointer. Here it is
    // flattened, so this field must stay to keep `module` in place.
    const WGPUChain* computeNext = nullptr;
    WGPUShaderModule module = nullptr;
    WGPUStringView entryPoint{};
    size_t constantCount = 0;
    const void* constants = nullptr;
};

struct WGPUColor {
    double r = 0, g = 0, b = 0, a = 0;
};
struct WGPUColorAttachment {
    const WGPUChain* next = nullptr;
    WGPUTextureView view = nullptr;
    // The value for "not set", which a 2D view requires. Zero would name a slice and be rejected.
    uint32_t depthSlice = UINT32_MAX;
    WGPUTextureView resolveTarget = nullptr;
    // By default the old contents are lost and replaced by transparent black; drawing over them
    // needs WGPULoadOp_Load.
    WGPULoadOp loadOp = WGPULoadOp_Clear;
    WGPUStoreOp storeOp = WGPUStoreOp_Store;
    WGPUColor clearValue{};
};
struct WGPURenderPassDescriptor {
    const WGPUChain* next = nullptr;
    WGPUStringView label{};
    size_t colorAttachmentCount = 0;
    const WGPUColorAttachment* colorAttachments = nullptr;
    const void* depthStencilAttachment = nullptr;
    const void* occlusionQuerySet = nullptr;
    const void* timestampWrites = nullptr;
};
struct WGPUComputePassDescriptor {
    const WGPUChain* next = nullptr;
    WGPUStringView label{};
    const void* timestampWrites = nullptr;
};

// For copies between textures and buffers, bytesPerRow must be a multiple of 256: 100 texels of 4
// bytes take 400 bytes, so their rows are 512 apart. wgpuQueueWriteTexture has no such rule, which
// lets write_texture pass packed rows.
struct WGPUTexelLayout {
    uint64_t offset = 0;
    uint32_t bytesPerRow = 0;
    uint32_t rowsPerImage = 0;
};
struct WGPUTexelBuffer {
    WGPUTexelLayout layout{};
    WGPUBuffer buffer = nullptr;
};
struct WGPUTexelTexture {
    WGPUTexture texture = nullptr;
    uint32_t mipLevel = 0;
    WGPUOrigin origin{};
    WGPUTextureAspect aspect = WGPUTextureAspect_All;
};

extern "C" {

WGPUInstance wgpuCreateInstance(const WGPUInstanceDescriptor*);
// Returns at once; the adapter arrives through the callback.
WGPUFuture wgpuInstanceRequestAdapter(WGPUInstance, const WGPUAdapterOptions*,
                                      WGPUCallbackInfo<WGPUAdapterCallback>);
// A timeout of 0 only checks the futures, without blocking.
WGPUWaitStatus wgpuInstanceWaitAny(WGPUInstance, size_t count, WGPUFutureWaitInfo*, uint64_t nanoseconds);
void wgpuInstanceProcessEvents(WGPUInstance);

WGPUStatus wgpuAdapterGetInfo(WGPUAdapter, WGPUAdapterInfo*);
void wgpuAdapterInfoFreeMembers(WGPUAdapterInfo);
WGPUFuture wgpuAdapterRequestDevice(WGPUAdapter, const WGPUDeviceDescriptor*,
                                    WGPUCallbackInfo<WGPUDeviceCallback>);

WGPUStatus wgpuDeviceGetLimits(WGPUDevice, WGPULimits*);
// Gives a new reference each time, which needs its own Release.
WGPUQueue wgpuDeviceGetQueue(WGPUDevice);
// Frees the GPU's resources at once, even if other references remain. The handle itself must still
// be released.
void wgpuDeviceDestroy(WGPUDevice);
// Scopes form a stack, and each catches one kind of error. Catching all three kinds takes three
// pushes and three pops, and the last one pushed is popped first.
void wgpuDevicePushErrorScope(WGPUDevice, WGPUErrorFilter);
WGPUFuture wgpuDevicePopErrorScope(WGPUDevice, WGPUCallbackInfo<WGPUScopeCallback>);
WGPUBuffer wgpuDeviceCreateBuffer(WGPUDevice, const WGPUBufferDescriptor*);
// An invalid description still gives a handle; the error goes to a scope or the error callback. A
// handle that is not null therefore proves nothing.
WGPUTexture wgpuDeviceCreateTexture(WGPUDevice, const WGPUTextureDescriptor*);
WGPUShaderModule wgpuDeviceCreateShaderModule(WGPUDevice, const WGPULabelled*);
WGPUBindGroupLayout wgpuDeviceCreateBindGroupLayout(WGPUDevice, const WGPUBindGroupLayoutDescriptor*);
WGPUPipelineLayout wgpuDeviceCreatePipelineLayout(WGPUDevice, const WGPUPipelineLayoutDescriptor*);
WGPUBindGroup wgpuDeviceCreateBindGroup(WGPUDevice, const WGPUBindGroupDescriptor*);
WGPURenderPipeline wgpuDeviceCreateRenderPipeline(WGPUDevice, const WGPURenderPipelineDescriptor*);
WGPUComputePipeline wgpuDeviceCreateComputePipeline(WGPUDevice, const WGPUComputePipelineDescriptor*);
WGPUCommandEncoder wgpuDeviceCreateCommandEncoder(WGPUDevice, const WGPULabelled*);

// Covers the work submitted before this call, not what is submitted later.
WGPUFuture wgpuQueueOnSubmittedWorkDone(WGPUQueue, WGPUCallbackInfo<WGPUWorkDoneCallback>);
// A command buffer can be submitted only once, and its handle must still be released afterwards.
void wgpuQueueSubmit(WGPUQueue, size_t count, const WGPUCommandBuffer*);
// Copies the data before it returns, so the caller may free it at once. The write takes effect
// before any later submit. Offset and size must be multiples of 4.
void wgpuQueueWriteBuffer(WGPUQueue, WGPUBuffer, uint64_t offset, const void* data, size_t size);
void wgpuQueueWriteTexture(WGPUQueue, const WGPUTexelTexture*, const void* data, size_t size,
                           const WGPUTexelLayout*, const WGPUExtent*);

// A null descriptor gives a view of the whole texture in its own format.
WGPUTextureView wgpuTextureCreateView(WGPUTexture, const void* descriptor);
// From this call until the unmap, no submitted work may use the buffer. The range may be read only
// after the callback reports success.
WGPUFuture wgpuBufferMapAsync(WGPUBuffer, WGPUFlags mode, size_t offset, size_t size,
                              WGPUCallbackInfo<WGPUMapCallback>);
void* wgpuBufferGetMappedRange(WGPUBuffer, size_t offset, size_t size);
// The one to use for buffers mapped for reading. Both pointers become invalid at wgpuBufferUnmap,
// so copy the data first.
const void* wgpuBufferGetConstMappedRange(WGPUBuffer, size_t offset, size_t size);
void wgpuBufferUnmap(WGPUBuffer);

// Gives the layout that was derived when the pipeline had none. Bind groups made with it fit only
// this pipeline, and the result needs a Release.
WGPUBindGroupLayout wgpuRenderPipelineGetBindGroupLayout(WGPURenderPipeline, uint32_t group);
WGPUBindGroupLayout wgpuComputePipelineGetBindGroupLayout(WGPUComputePipeline, uint32_t group);

WGPURenderPassEncoder wgpuCommandEncoderBeginRenderPass(WGPUCommandEncoder, const WGPURenderPassDescriptor*);
WGPUComputePassEncoder wgpuCommandEncoderBeginComputePass(WGPUCommandEncoder,
                                                          const WGPUComputePassDescriptor*);
void wgpuCommandEncoderCopyTextureToTexture(WGPUCommandEncoder, const WGPUTexelTexture* from,
                                            const WGPUTexelTexture* to, const WGPUExtent*);
void wgpuCommandEncoderCopyTextureToBuffer(WGPUCommandEncoder, const WGPUTexelTexture* from,
                                           const WGPUTexelBuffer* to, const WGPUExtent*);
// Closes the encoder: passes must have ended before, and nothing can be recorded after.
WGPUCommandBuffer wgpuCommandEncoderFinish(WGPUCommandEncoder, const WGPULabelled*);

void wgpuRenderPassEncoderSetPipeline(WGPURenderPassEncoder, WGPURenderPipeline);
// Needs one offset for each binding with hasDynamicOffset, so 0 and null if there are none.
void wgpuRenderPassEncoderSetBindGroup(WGPURenderPassEncoder, uint32_t group, WGPUBindGroup,
                                       size_t offsetCount, const uint32_t* offsets);
// The rectangle must lie inside the attachment; one that sticks out is an error and is not
// clipped.
void wgpuRenderPassEncoderSetScissorRect(WGPURenderPassEncoder, uint32_t x, uint32_t y, uint32_t width,
                                         uint32_t height);
void wgpuRenderPassEncoderDraw(WGPURenderPassEncoder, uint32_t vertices, uint32_t instances,
                               uint32_t firstVertex, uint32_t firstInstance);
// Until this call the command encoder is locked, and it can neither start another pass nor finish.
void wgpuRenderPassEncoderEnd(WGPURenderPassEncoder);

void wgpuComputePassEncoderSetPipeline(WGPUComputePassEncoder, WGPUComputePipeline);
void wgpuComputePassEncoderSetBindGroup(WGPUComputePassEncoder, uint32_t group, WGPUBindGroup,
                                        size_t offsetCount, const uint32_t* offsets);
// Counts workgroups, not texels: with groups of 8×8, a 1920×1080 picture takes 240×135. Round up
// when the size does not divide evenly.
void wgpuComputePassEncoderDispatchWorkgroups(WGPUComputePassEncoder, uint32_t x, uint32_t y, uint32_t z);
void wgpuComputePassEncoderEnd(WGPUComputePassEncoder);

// Stays defined after this header, so other code can expand it for each type too. WGPUSampler is
// left out, so it has no AddRef or Release.
#define STAGE_GPU_OBJECTS(X) \
    X(Instance)              \
    X(Adapter)               \
    X(Device)                \
    X(Queue)                 \
    X(Buffer)                \
    X(Texture)               \
    X(TextureView)           \
    X(ShaderModule)          \
    X(BindGroup)             \
    X(BindGroupLayout)       \
    X(PipelineLayout)        \
    X(RenderPipeline)        \
    X(ComputePipeline)       \
    X(CommandEncoder)        \
    X(CommandBuffer)         \
    X(RenderPassEncoder)     \
    X(ComputePassEncoder)
// For Buffer this declares wgpuBufferAddRef and wgpuBufferRelease, both taking a WGPUBuffer. A
// type added to the list gets its pair without further changes.
#define STAGE_GPU_COUNTING(Name)         \
    void wgpu##Name##AddRef(WGPU##Name); \
    void wgpu##Name##Release(WGPU##Name);
STAGE_GPU_OBJECTS(STAGE_GPU_COUNTING)
#undef STAGE_GPU_COUNTING

}  // extern "C"
